// Files that the user attaches to a chat message. Each is copied into a folder of its own, named by its id, where the
// assistant reads it and the stored chat finds it again.

import { randomUUID } from 'node:crypto'
import { access, copyFile, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import {
  AGENT_FILE_MAX_BYTES,
  AGENT_IMAGE_MAX_BYTES,
  AGENT_MODEL_READS,
  type AgentAttachment,
  type AttachmentKind,
  attachmentIdsIn,
  attachmentKind,
  isAttachmentId,
} from '@quillmere/core/agent/attachments.ts'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { replaceFile } from '@quillmere/core/files/replaceFile.ts'
import { attachmentsDir, sessionsDir } from '@quillmere/core/paths.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { openExternal } from '@quillmere/shell/external.ts'
import { bytes, optional, text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { dbSelect } from './db/index.ts'
import { tr } from './language.ts'
import { realLocalFile } from './localFile.ts'
import { writeReadableText } from './readableText.ts'

const IMAGE_MAX_SIDE = 2048
const PNG_KEEP_BYTES = 3 * 1024 * 1024
const JPEG_QUALITY = 85
const SWEEP_DELAY_MS = 10_000
const ORPHAN_GRACE_MS = 60 * 60 * 1000
/** Several photos decoded together would fill the memory. */
const onePictureAtATime = serialQueue()
const READABLE_KINDS = new Set<AttachmentKind>(Object.values(AGENT_MODEL_READS).flat())

registerCommand(
  'agent_attach_add',
  { path: optional(text), bytes: optional(bytes), name: optional(text), mime: optional(text) },
  async ({ path, bytes, name, mime }) => {
    const source = path ? await realLocalFile(path) : bytes
    if (!source) throw new Error('missing path or bytes')
    return addAttachment(source, safeName(name || (path && basename(path)) || 'image.png'), mime)
  },
)

registerCommand('agent_attach_text', { id: text, name: optional(text), text }, async ({ id, name, text }) => {
  const path = textPathIn(folderOf(id), safeName(name || 'text'))
  await replaceFile(path, text)
  return path
})

registerCommand('agent_attach_remove', { id: text }, ({ id }) => rm(folderOf(id), { recursive: true, force: true }))

registerCommand('agent_attach_open', { path: text }, async ({ path }) => {
  if (!liesBelow(attachmentsDir(), path)) throw new Error('not an attachment')
  await access(path) // the system may not report a missing file
  await openExternal(resolve(path))
})

async function addAttachment(source: string | Uint8Array, name: string, mime?: string): Promise<AgentAttachment> {
  const kind = attachmentKind(name, mime)
  if (!READABLE_KINDS.has(kind)) throw new Error(tr('助手读不了这种格式', 'The assistant cannot read this file type'))
  const size = typeof source === 'string' ? (await stat(source)).size : source.length
  const limit = kind === 'image' ? AGENT_IMAGE_MAX_BYTES : AGENT_FILE_MAX_BYTES
  if (size > limit) {
    const megabytes = Math.round(limit / 1024 / 1024)
    throw new Error(tr(`超过 ${megabytes}MB`, `Larger than ${megabytes}MB`))
  }
  const id = randomUUID()
  const folder = folderOf(id)
  await mkdir(folder, { recursive: true })
  try {
    const stored =
      kind === 'image'
        ? await onePictureAtATime(() => storeImage(source, folder, name))
        : await storeFile(source, folder, name)
    const textPath = textPathIn(folder, name)
    const isRewritten = kind === 'text' && (await writeReadableText(stored.path, textPath))
    return { id, kind, name, size, ...stored, ...(isRewritten && { textPath }) }
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

async function storeFile(source: string | Uint8Array, folder: string, name: string): Promise<{ path: string }> {
  const path = join(folder, name)
  if (typeof source === 'string') await copyFile(source, path)
  else await writeFile(path, source)
  return { path }
}

/** Shrinks a large picture: the model sees no more detail, and each message carries the whole file. */
async function storeImage(
  source: string | Uint8Array,
  folder: string,
  name: string,
): Promise<{ path: string; mime: string }> {
  // Loaded on first use: the picture library is large and would delay the application's start.
  const { decodePicture } = await import('@quillmere/shell/images.ts')
  const original = await decodePicture(source).catch((cause) => {
    throw new Error(tr('这张图片打不开', 'This image could not be opened'), { cause })
  })
  const scale = IMAGE_MAX_SIDE / Math.max(original.width, original.height)
  const picture = scale < 1 ? original.resize(original.width * scale, original.height * scale) : original
  const stem = join(folder, name.replace(/\.[^.]*$/, '') || 'image')
  if (!/\.jpe?g$/i.test(name)) {
    const png = await picture.toPng()
    if (png.length <= PNG_KEEP_BYTES) {
      await writeFile(`${stem}.png`, png)
      return { path: `${stem}.png`, mime: 'image/png' }
    }
  }
  await writeFile(`${stem}.jpg`, await picture.toJpeg(JPEG_QUALITY))
  return { path: `${stem}.jpg`, mime: 'image/jpeg' }
}

function folderOf(id: string): string {
  if (!isAttachmentId(id)) throw new Error(`bad attachment id: ${id}`)
  return join(attachmentsDir(), id)
}

function safeName(name: string): string {
  const safe = basename(name)
    .replace(/[\p{Cc}/\\:]/gu, '_')
    .trim()
  return ['', '.', '..'].includes(safe) ? 'file' : safe
}

function textPathIn(folder: string, name: string): string {
  return join(folder, `${shortened(name)}.txt`)
}

/** Shortens a name that is as long as the disk allows, so that another extension fits after it. */
function shortened(name: string): string {
  return Buffer.from(name)
    .subarray(0, 250)
    .toString()
    .replace(/\ufffd+$/, '')
}

/** Runs the clean-up some time after the start, so that it does not slow the start down. */
export function scheduleAttachmentSweep(): void {
  setTimeout(async () => {
    try {
      await cleanOrphanAttachments()
    } catch (error) {
      console.error('[agent] 清理附件失败', error)
    }
  }, SWEEP_DELAY_MS)
}

/**
 * Returns the ids of the attachments that are sources of the library. The folder's name in the path tells the id: the
 * path itself may lead to the data folder through a link.
 */
export async function sourceAttachmentIds(): Promise<string[]> {
  const sources = await dbSelect<{ paths: string }>("SELECT concat_ws('/', file_path, media_path) AS paths FROM books")
  return sources.flatMap(({ paths }) => paths.split(/[\\/]/).filter(isAttachmentId))
}

/**
 * Removes the attachments that are no sources and that no chat refers to, and returns their number. Throws without
 * removing any if the library or a chat cannot be read, since all of them may be needed there.
 */
export async function cleanOrphanAttachments(): Promise<number> {
  const unsent = new Set((await entriesOf(attachmentsDir())).filter(isAttachmentId))
  if (unsent.size === 0) return 0
  for (const chat of await entriesOf(sessionsDir())) {
    if (!chat.endsWith('.jsonl')) continue
    const raw = await readFile(join(sessionsDir(), chat), 'utf8')
    for (const id of attachmentIdsIn(raw)) unsent.delete(id)
  }
  for (const id of await sourceAttachmentIds()) unsent.delete(id)
  let removed = 0
  for (const id of unsent) {
    const folder = await stat(folderOf(id)).catch(() => null)
    if (!folder || Date.now() - folder.mtimeMs < ORPHAN_GRACE_MS) continue
    await rm(folderOf(id), { recursive: true, force: true })
    removed++
  }
  return removed
}

async function entriesOf(folder: string): Promise<string[]> {
  try {
    return await readdir(folder)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
}
