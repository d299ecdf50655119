// Sends this process's web requests through the proxy that the usual variables name, as the user's other programs do.

import { setGlobalProxyFromEnv } from 'node:http'

/** Our processes talk to each other there, with tokens that are no proxy's business. */
const LOOPBACK = 'localhost,.localhost,127.0.0.1,::1,[::1]'

/** Answers the way to stop. */
export function followProxySettings(env: NodeJS.ProcessEnv = process.env): () => void {
  const setting = (name: string) => env[name.toLowerCase()] || env[name]
  const [HTTP_PROXY, HTTPS_PROXY] = ['HTTP_PROXY', 'HTTPS_PROXY'].map(setting)
  const exceptions = setting('NO_PROXY')?.trim()
  // "*" counts only when it stands alone.
  const NO_PROXY = exceptions === '*' ? exceptions : [exceptions, LOOPBACK].filter(Boolean).join(',')
  try {
    if (HTTP_PROXY || HTTPS_PROXY) return setGlobalProxyFromEnv({ HTTP_PROXY, HTTPS_PROXY, NO_PROXY })
  } catch (error) {
    // The error's message holds the address, and that may hold a password.
    console.warn(`[proxy] the proxy variables cannot be used (${(error as NodeJS.ErrnoException).code})`)
  }
  return () => {}
}
