// Reads, writes and deletes the pages of a wiki folder. A topic can have two files: its native document, the "twin",
// and the older markdown beside it. Where the twin exists it stands for the page.
//
// Nothing is locked. A change looks at the page and replaces it in one synchronous step, so of two changes that are
// based on the same text exactly one succeeds.

import { accessSync, constants, readFileSync, renameSync, unlinkSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { replaceFile } from '../../files/replaceFile.ts'
import { STALE_WRITE_PREFIX } from '../folderProtocol.ts'
import { NATIVE_TOPIC_FORMAT, topicNativeRel } from '../folders.ts'
import { failedTo, readFailure, WikiFailure, writeFailure } from './failure.ts'
import { gitCommit, wikiCommit } from './git.ts'
import { canonicalRoot, pageSizeRefusal, present, safeJoin } from './pathGuard.ts'

/** Throws for text that is not UTF-8, since writing it back would damage it. A byte-order mark stays in the text. */
const utf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

interface Page {
  rel: string
  markdown: string
  /** The path of a topic's twin, even if there is none yet. Null for other pages. */
  twin: string | null
}

export interface WriteOptions {
  commit?: boolean | undefined
  /** The text that the page must still hold. */
  base?: string | undefined
}

export interface CreateOptions extends Pick<WriteOptions, 'commit'> {
  /** The result of `wikiDeleteFile`, to restore the markdown beside the topic's twin. */
  olderMarkdown?: Uint8Array | undefined
}

export async function wikiReadFile(root: string, rel: string): Promise<string> {
  const page = await locate(root, rel)
  let path: string
  let text: string
  try {
    path = currentFile(page)
    text = utf8.decode(await readFile(path))
  } catch (error) {
    throw readFailure(rel, error)
  }
  if (path === page.twin) validateTopicDocument(text)
  return text
}

export async function wikiWriteFile(
  root: string,
  rel: string,
  content: string,
  { commit = true, base }: WriteOptions = {},
): Promise<void> {
  // A page is gone with its folder.
  if (base !== undefined && !present(dirname(join(await canonicalRoot(root), rel)))) throw staleFailure(rel)
  const page = await locate(root, rel)
  const target = fileFor(page, content)
  function lastCheck(): void {
    checkBase(page, base)
    if (target === page.markdown && currentFile(page) === page.twin) {
      throw new WikiFailure(
        '主题已使用原生文档，不能写入 Markdown',
        "This topic uses a native document; Markdown can't be written to it",
      )
    }
    // A file can be replaced with write access to its folder alone, but a page that the user made read-only must not
    // change.
    if (present(target)) accessSync(target, constants.W_OK)
  }
  await replaceFile(target, content, { lastCheck }).catch((error) => {
    if (error instanceof WikiFailure) throw error
    throw target === page.twin ? twinFailure(error) : writeFailure(rel, error)
  })
  if (commit) await wikiCommit(root, rel)
}

export async function wikiCreateFile(
  root: string,
  rel: string,
  content: string,
  { commit = true, olderMarkdown }: CreateOptions = {},
): Promise<void> {
  const page = await locate(root, rel)
  function checkAbsent(): void {
    if (filesOf(page).length > 0) throw new WikiFailure(`${rel} 已存在`, `${rel} already exists`)
  }
  checkAbsent()
  const target = fileFor(page, content)
  await replaceFile(target, content, { lastCheck: checkAbsent }).catch((error) => {
    if (error instanceof WikiFailure) throw error
    throw target === page.twin ? twinFailure(error) : failedTo(`新建 ${rel} 失败`, `Failed to create ${rel}`, error)
  })
  // The older markdown is written after the twin: without the twin it would count as the page.
  if (olderMarkdown && target === page.twin) {
    await replaceFile(page.markdown, olderMarkdown).catch((error) => Promise.reject(writeFailure(rel, error)))
  }
  if (commit) await gitCommit(await canonicalRoot(root), `wiki: 新建 ${rel}`)
}

export interface DeleteOptions extends WriteOptions {
  /** The topic's new path, where its twin already exists. The older markdown is moved beside it. */
  renamedTo?: string | undefined
}

/** Deletes all files of a page. Returns the older markdown that lay beside a topic's twin, or null. */
export async function wikiDeleteFile(
  root: string,
  rel: string,
  { commit = true, base, renamedTo }: DeleteOptions = {},
): Promise<Uint8Array | null> {
  const page = await locate(root, rel)
  const renamed = renamedTo === undefined ? null : await locate(root, renamedTo)
  checkBase(page, base)
  const files = filesOf(page)
  if (files.length === 0) throw new WikiFailure(`${rel} 不存在`, `${rel} doesn't exist`)
  let olderMarkdown: Uint8Array | null = null
  try {
    if (files.length > 1) olderMarkdown = readFileSync(page.markdown)
    const isMoved = files.length > 1 && renamed !== null && currentFile(renamed) === renamed.twin
    if (isMoved && !present(renamed.markdown)) renameSync(page.markdown, renamed.markdown)
    for (const file of files.filter(present)) unlinkSync(file)
  } catch (error) {
    throw failedTo(`删除 ${rel} 失败`, `Failed to delete ${rel}`, error)
  }
  if (commit) await gitCommit(await canonicalRoot(root), `wiki: 删除 ${rel}`)
  return olderMarkdown
}

async function locate(root: string, rel: string): Promise<Page> {
  const markdown = await safeJoin(root, rel, true)
  const twinRel = topicNativeRel(rel)
  return { rel, markdown, twin: twinRel === null ? null : await safeJoin(root, twinRel, false) }
}

/**
 * Returns the page's files, the twin last: if a deletion stops halfway, the older markdown must not become the page
 * again.
 */
function filesOf({ markdown, twin }: Page): string[] {
  return (twin === null ? [markdown] : [markdown, twin]).filter(present)
}

function currentFile({ markdown, twin }: Page): string {
  return twin !== null && present(twin) ? twin : markdown
}

function fileFor(page: Page, content: string): string {
  const refusal = pageSizeRefusal(page.rel, Buffer.byteLength(content))
  if (refusal) throw refusal
  if (!isTopicDocument(content)) return page.markdown
  if (page.twin === null) {
    throw new WikiFailure('原生文档仅支持学习主题', 'Native documents are only supported for topics')
  }
  validateTopicDocument(content)
  return page.twin
}

function checkBase(page: Page, base: string | undefined): void {
  if (base === undefined) return
  const path = currentFile(page)
  try {
    if (present(path) && readFileSync(path).equals(Buffer.from(base))) return
  } catch (error) {
    throw readFailure(page.rel, error)
  }
  throw staleFailure(page.rel)
}

function staleFailure(rel: string): WikiFailure {
  return new WikiFailure(
    `${STALE_WRITE_PREFIX}${rel} 已在别处被修改或删除，请重试`,
    `${STALE_WRITE_PREFIX}${rel} was changed or deleted elsewhere. Try again.`,
  )
}

function isTopicDocument(content: string): boolean {
  try {
    return parseDocument(content)?.format === NATIVE_TOPIC_FORMAT
  } catch {
    return false
  }
}

/** The trimming also takes off a byte-order mark, which JSON does not allow and some editors add. */
function parseDocument(content: string) {
  return JSON.parse(content.trimStart())
}

/** Checks only the outer shape: the interface knows what a document may hold. */
function validateTopicDocument(content: string): void {
  let value: { format?: unknown; version?: unknown; head?: unknown; doc?: { type?: unknown; content?: unknown } } | null
  try {
    value = parseDocument(content)
  } catch (error) {
    throw failedTo('主题原生文档 JSON 损坏', 'Topic document JSON is corrupted', error)
  }
  const { format, version, head, doc } = value ?? {}
  const hasBody = doc?.type === 'doc' && Array.isArray(doc.content)
  if (format !== NATIVE_TOPIC_FORMAT || version !== 1 || typeof head !== 'string' || !hasBody) {
    throw new WikiFailure('主题原生文档格式无效', 'Invalid topic document format')
  }
}

function twinFailure(cause: unknown): WikiFailure {
  return failedTo('保存主题原生文档失败', 'Failed to save topic document', cause)
}
