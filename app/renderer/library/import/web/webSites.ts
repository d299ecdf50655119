// Recognises links to sites whose pages are read by rules of their own.

import type { ServiceName } from '@quillmere/core/services.ts'
import { serviceAddress } from '../../../platform/services.ts'

/** Returns whether the link leads to the service's host or one below it. */
export function isOnSite(link: string, service: ServiceName): boolean {
  const site = URL.parse(serviceAddress(service))?.host.replace(/^www\./, '')
  return site !== undefined && isOnHost(link, site)
}

export function isOnHost(link: string, host: string): boolean {
  const linked = URL.parse(link)?.host
  return linked === host || linked?.endsWith(`.${host}`) === true
}

/** Returns an empty text for an invalid URL. */
export function pathOf(link: string): string {
  return URL.parse(link)?.pathname ?? ''
}
