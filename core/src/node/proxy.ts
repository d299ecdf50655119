// Sends this process's web requests through the proxy that is set in the usual environment variables.

import { setGlobalProxyFromEnv } from 'node:http'

/** Hosts that are never asked through a proxy: our processes exchange requests with tokens there. */
const LOOPBACK = 'localhost,.localhost,127.0.0.1,::1,[::1]'

/** Returns the function that ends the use of the proxy. */
export function followProxySettings(env: NodeJS.ProcessEnv = process.env): () => void {
  const setting = (name: string) => env[name.toLowerCase()] || env[name]
  const [HTTP_PROXY, HTTPS_PROXY] = ['HTTP_PROXY', 'HTTPS_PROXY'].map(setting)
  const exceptions = setting('NO_PROXY')?.trim()
  // In the list of exceptions "*" counts only when it stands alone.
  const NO_PROXY = exceptions === '*' ? exceptions : [exceptions, LOOPBACK].filter(Boolean).join(',')
  try {
    if (HTTP_PROXY || HTTPS_PROXY) return setGlobalProxyFromEnv({ HTTP_PROXY, HTTPS_PROXY, NO_PROXY })
  } catch (error) {
    // The error's message holds the address, and that may hold a password.
    console.warn(`[proxy] the proxy variables cannot be used (${(error as NodeJS.ErrnoException).code})`)
  }
  return () => {}
}
