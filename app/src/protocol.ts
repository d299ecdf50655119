// Decides which files the window may load: those of the interface, the pictures and attachments in the data directory,
// and media files that the interface asked for by name.

import { realpath } from 'node:fs/promises'
import { extname, join, normalize, resolve } from 'node:path'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { PORT_CANDIDATES } from '@quillmere/core/localServer.ts'
import { articleImagesDir, attachmentsDir, getAppDataDir } from '@quillmere/core/paths.ts'
import { MODULE_BRIDGE_PATH, MODULE_RUNTIME_PATH } from '@quillmere/core/wikiModuleSpec.ts'
import { serveFile, textAnswer } from '@quillmere/shell/files.ts'
import type { SchemeAnswer, SchemeRequest } from '@quillmere/shell/schemes.ts'
import type { Shell } from '@quillmere/shell/shell.ts'

/** The possible addresses of the loopback server, whose player page shows embedded videos. */
const PLAYER_ORIGINS = PORT_CANDIDATES.map((port) => `http://127.0.0.1:${port}`)

export const CSP = [
  "default-src 'self'",
  "script-src 'self' blob: 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: asset: https:",
  "media-src 'self' blob: asset:",
  `frame-src 'self' blob: ${PLAYER_ORIGINS.join(' ')}`,
  "child-src 'self' blob:",
  "worker-src 'self' blob:",
  "font-src 'self' data:",
  "connect-src 'self' blob: data: asset:",
].join('; ')

const allowedMedia = new Set<string>()

export function registerProtocolHandlers(shell: Pick<Shell, 'serve'>, distDir: string): void {
  shell.serve('app', (request) => serveInterface(distDir, request))
  shell.serve('asset', async (request) => {
    const file = assetUrlToPath(request.url)
    return (await assetAllowed(file)) ? serveFile(file, request) : textAnswer(403, 'Forbidden')
  })
}

async function serveInterface(distDir: string, request: SchemeRequest): Promise<SchemeAnswer> {
  const path = decodeURIComponent(new URL(request.url).pathname)
  const file = join(distDir, normalize(path === '' || path === '/' ? '/index.html' : path))
  if (!liesBelow(distDir, file)) return textAnswer(403, 'Forbidden')
  let answer = await serveFile(file, request)
  // The interface's own routes have no extension and no file: they load the application.
  if (answer.status === 404 && extname(path) === '') answer = await serveFile(join(distDir, 'index.html'), request)
  // The policy is sent with every file, since a worker follows the policy of its own script, not that of the page.
  const policy = { 'Content-Security-Policy': CSP }
  return { ...answer, headers: { ...answer.headers, ...policy, ...interfaceHeaders(path, answer) } }
}

function interfaceHeaders(path: string, { status }: SchemeAnswer): Record<string, string> {
  // This header lets a module's frame, which has no origin, see errors in these scripts as more than "Script error."
  if (path === MODULE_BRIDGE_PATH || path === MODULE_RUNTIME_PATH) {
    return { 'Cache-Control': 'no-cache', 'Access-Control-Allow-Origin': '*' }
  }
  // The build puts a hash of the content into these files' names, so a file never changes under its name.
  const isForever = status === 200 && /^\/assets\/[^/]+-[\w-]{8}\.\w+$/.test(path)
  return { 'Cache-Control': isForever ? 'max-age=31536000, immutable' : 'no-cache' }
}

/** Returns the path in an asset's address, which the interface writes as one encoded piece. */
function assetUrlToPath(url: string): string {
  return decodeURIComponent(new URL(url).pathname.slice(1))
}

export async function assetAllowed(file: string): Promise<boolean> {
  const path = resolve(file)
  if (allowedMedia.has(path)) return true
  const real = await realpath(path).catch(() => null)
  if (real === null) return false
  const roots = [articleImagesDir(), join(getAppDataDir(), 'canvas_media'), attachmentsDir()]
  const realRoots = await Promise.all(roots.map((root) => realpath(root).catch(() => root)))
  return realRoots.some((root) => liesBelow(root, real))
}

/** Lets the window load this file, wherever it lies, until the application ends. */
export function allowMediaFile(path: string): void {
  allowedMedia.add(resolve(path))
}
