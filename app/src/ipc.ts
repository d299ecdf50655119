// The main process's side of the window bridge, except for web requests and updates.

import { appendFile, constants, mkdir, open, readFile, stat } from 'node:fs/promises'
import { dirname, extname, isAbsolute, resolve } from 'node:path'
import type { EventName, Events } from '@quillmere/core/bridge/events.ts'
import type {
  ConfirmDialogOptions,
  FileFilter,
  FilePart,
  OpenDialogOptions,
} from '@quillmere/core/bridge/windowBridge.ts'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { realPathOf } from '@quillmere/core/files/realPathOf.ts'
import { replaceFile } from '@quillmere/core/files/replaceFile.ts'
import { extensionTokenPath, getAppDataDir } from '@quillmere/core/paths.ts'
import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import type { Channels } from '@quillmere/shell/channels.ts'
import type { Shell } from '@quillmere/shell/shell.ts'
import manifest from '../package.json' with { type: 'json' }
import { anything, flag, list, number, optional, record, text } from './arguments.ts'
import { runCommand } from './commands/registry.ts'
import { dbExecute, dbSelect, openDb } from './db/index.ts'
import { tr } from './language.ts'
import { realLocalFile } from './localFile.ts'
import { installDownloadedUpdate } from './updates/updater.ts'

const DATABASE_URL = 'sqlite:tarnel-qox.db'
/** The title of all dialogs: without one, some show the name of the program that draws them. */
const DIALOG_TITLE = 'Quillmere'
/**
 * With the colon, as `protocol` of a URL has it.
 */
const LINK_PROTOCOLS = ['http:', 'https:', 'mailto:']
/** The extensions of files that may be read although they cannot be imported as sources. */
const OTHER_DOCUMENTS = ['md', 'markdown', 'opml', 'xml', 'html', 'htm']
const OTHER_MEDIA = ['aac', 'ogg', 'flac', 'm4v', 'webm', 'mkv']
/**
 * The names get a dot because `extname` returns one. They must be in lower case, since
 * `isDocument` lowers the extension before it looks here.
 */
const READABLE_EXT = new Set(
  [...Object.values(IMPORTED_EXTENSIONS).flat(), ...OTHER_DOCUMENTS, ...OTHER_MEDIA].map((name) => `.${name}`),
)

const params = optional(list(anything))
const filters = optional(list(record<FileFilter>({ name: text, extensions: list(text) })))
const fileDialogOptions = record<OpenDialogOptions>({
  directory: optional(flag),
  multiple: optional(flag),
  filters,
  title: optional(text),
  defaultPath: optional(text),
})
const confirmOptions = record<ConfirmDialogOptions>({
  title: optional(text),
  okLabel: optional(text),
  cancelLabel: optional(text),
})

/**
 * Without a part the whole file is read. A part needs both numbers.
 */
const filePart = optional(record<FilePart>({ start: number, length: number }))

/** The files that the user chose in a save dialog since the application's start: the page may write no others. */
const savePaths = new Set<string>()
/**
 * Null until `registerIpc` has run. Until then `emit` reaches nobody and returns false.
 */
let pages: Channels | null = null

/** Sends the event to every open page. Returns false when there is none. */
export function emit<K extends EventName>(name: K, payload: Events[K]): boolean {
  return pages?.broadcast('velto:event', name, payload) ?? false
}

/**
 * Connects the page's channels with the functions below. What a page sends has no reliable type,
 * so the handlers for files, dialogs and SQL check their arguments first, and a wrong one throws
 * before anything is done. The channels are also kept for `emit`.
 */
export function registerIpc(shell: Pick<Shell, 'channels' | 'dialogs' | 'openExternal' | 'relaunch'>): void {
  const { channels, dialogs } = shell
  pages = channels

  channels.handle('velto:cmd', (_page, command, args) => runCommand(command, args))

  channels.handle('velto:db:load', (_page, url) => {
    if (url !== DATABASE_URL) throw new Error(`未知数据库：${url}`)
    openDb()
    return true
  })
  channels.handle('velto:db:execute', (_page, sql, values) => dbExecute(text(sql, 'sql'), params(values, 'params')))
  channels.handle('velto:db:select', (_page, sql, values) => dbSelect(text(sql, 'sql'), params(values, 'params')))

  channels.handle('velto:shell:openUrl', (_page, url) => {
    // Throws for a text that is no URL. The shell gets `href`, the parsed form, so that what is
    // opened is what was checked.
    const { protocol, href } = new URL(url)
    if (!LINK_PROTOCOLS.includes(protocol)) throw new Error(`不支持的链接：${url}`)
    return shell.openExternal(href)
  })

  channels.handle('velto:dialog:open', async (_page, given) => {
    const options = fileDialogOptions(given ?? {}, 'options')
    // With `||` an empty title is replaced too, not only a missing one.
    const paths = await dialogs.open({ ...options, title: options.title || DIALOG_TITLE })
    // The path `/a.pdf` comes back in a list if several files were allowed, and alone otherwise. A
    // cancelled dialog gives null either way.
    return options.multiple && paths.length > 0 ? paths : (paths[0] ?? null)
  })
  channels.handle('velto:dialog:save', async (_page, given) => {
    const { filters, title, defaultPath } = fileDialogOptions(given ?? {}, 'options')
    const path = await dialogs.save({ filters, title: title || DIALOG_TITLE, defaultPath })
    if (!path) return null
    // Kept in resolved form, as `writeSaved` looks it up, so `/a/./b.md` and `/a/b.md` are the
    // same file.
    savePaths.add(resolve(path))
    return path
  })
  channels.handle('velto:dialog:confirm', (_page, message, given) => {
    const { title, okLabel, cancelLabel } = confirmOptions(given ?? {}, 'options')
    // The labels are chosen at each question, because the language may have changed since the
    // handlers were registered.
    return dialogs.ask({
      message: text(message, 'message'),
      title: title || DIALOG_TITLE,
      okLabel: okLabel || tr('确定', 'OK'),
      cancelLabel: cancelLabel || tr('取消', 'Cancel'),
    })
  })

  channels.handle('velto:fs:readFile', (_page, path, part) => readSource(text(path, 'path'), filePart(part, 'part')))
  channels.handle('velto:fs:fileSize', async (_page, path) => (await stat(await readable(text(path, 'path')))).size)
  channels.handle('velto:fs:writeTextFile', (_page, path, content) =>
    writeSaved(text(path, 'path'), text(content, 'text')),
  )
  channels.handle('velto:fs:appendAppData', (_page, path, content) =>
    appendAppData(text(path, 'path'), text(content, 'text')),
  )

  channels.handle('velto:app:version', () => manifest.version)
  // The shell restarts the application only if no downloaded update was installed.
  channels.handle('velto:app:relaunch', async () => (await installDownloadedUpdate()) || shell.relaunch())
}

/** Returns the file's real path if the interface may read it, and throws otherwise. */
async function readable(path: string): Promise<string> {
  // The extension is checked twice: on the given path before the disk is touched, and below on the
  // real path, since a link named `book.pdf` may lead to a file of another kind.
  const real = isAbsolute(path) && isDocument(path) ? await realLocalFile(path) : ''
  if (isDocument(real) && !(await isTokenFile(real))) return real
  throw new Error(tr('不能读取这个文件：', "Can't read this file: ") + path)
}

/**
 * Looks only at the name: `book.PDF` gives `.pdf`, and a name without an extension is no document.
 */
function isDocument(path: string): boolean {
  return READABLE_EXT.has(extname(path).toLowerCase())
}

/**
 * Returns true for the local server's token, also under another name: a model could otherwise have it imported as a
 * source and read it.
 */
async function isTokenFile(path: string): Promise<boolean> {
  // Inode numbers can be larger than a plain number holds exactly, hence `bigint`. A file that
  // does not exist gives null instead of an error.
  const identify = (file: string) => stat(file, { bigint: true }).catch(() => null)
  const [file, token] = await Promise.all([identify(path), identify(extensionTokenPath())])
  // The same inode on the same device is the same file, which also finds a hard link, whose real
  // path does not show the token's name. Both are compared because inode numbers repeat between
  // devices. If there is no token file, nothing matches.
  return file !== null && file.ino === token?.ino && file.dev === token.dev
}

async function readSource(path: string, part: FilePart | undefined): Promise<Uint8Array> {
  return part ? readPart(await readable(path), part) : readFile(await readable(path))
}

/**
 * Loads only the wanted bytes into memory, so a small part of a large file stays cheap.
 */
async function readPart(path: string, { start, length }: FilePart): Promise<Uint8Array> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    // A negative start counts from the end. With a size of 3, start -2 gives 1, start -5 gives 0,
    // and start 9 gives 3, which leaves nothing to read.
    const from = start < 0 ? Math.max(0, size + start) : Math.min(start, size)
    // Cut to what is left of the file: from 1 in a file of 3 bytes, a length of 9 becomes 2.
    const buffer = Buffer.alloc(Math.min(length, size - from))
    const { bytesRead } = await file.read(buffer, 0, buffer.length, from)
    // Fewer bytes may arrive than the size promised, for instance if the file has shrunk since.
    // The unfilled rest of the buffer must not pass for content.
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

async function writeSaved(path: string, content: string): Promise<void> {
  // Resolved in the same way as the paths in `savePaths`, or another spelling of a chosen path
  // would be refused.
  const target = resolve(path)
  if (!savePaths.has(target)) throw new Error(tr('不能写入这个文件：', "Can't write this file: ") + path)
  await replaceFile(target, content)
}

async function appendAppData(path: string, content: string): Promise<string> {
  const folder = getAppDataDir()
  // `resolve` lets `../x` climb out and takes a full path as it is, so the result needs the check
  // below.
  const target = resolve(folder, path)
  // The first check judges the path as written, the second follows links: if `out` is a link to
  // another folder, `out/x` passes the first and fails the second. Both come before `mkdir`, so a
  // refused path leaves no folders behind.
  if (!liesBelow(folder, target) || !liesBelow(realPathOf(folder), realPathOf(target)))
    throw new Error(`路径越界：${path}`)
  await mkdir(dirname(target), { recursive: true })
  // The flags refuse a link to a file that does not exist yet, which passes the check above.
  const { O_APPEND, O_CREAT, O_NOFOLLOW = 0, O_WRONLY } = constants
  // These flags replace the usual ones of `appendFile`, so they must also ask for appending and
  // creating. Where the platform has no `O_NOFOLLOW`, it counts as 0 and changes nothing.
  await appendFile(target, content, { flag: O_APPEND | O_CREAT | O_NOFOLLOW | O_WRONLY })
  return target
}
