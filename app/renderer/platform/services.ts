// The addresses of outside services, as the main process was started with them.

import { type ServiceName, serviceAddresses } from '@quillmere/core/services.ts'

export function serviceAddress(name: ServiceName): string {
  return (window.velto?.services ?? serviceAddresses())[name]
}
