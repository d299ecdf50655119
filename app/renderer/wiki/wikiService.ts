// The interface's way to the wiki folder: the main process does every file operation. To change a page that exists,
// use `changePage.ts`, which cannot overwrite what another program wrote.

import { messageOf } from '@quillmere/core/messageOf.ts'
import {
  type HistoryState,
  type RemovedPart,
  STALE_WRITE_PREFIX,
  type WikiTreeEntry,
} from '@quillmere/core/wiki/folderProtocol.ts'
import { GUIDE_REL, WIKI_ROOT_KEY } from '@quillmere/core/wiki/folders.ts'
import { readSetting, saveSetting } from '../db/settings.ts'
import { currentUiLanguage, i18n } from '../i18n/index.ts'
import { confirmDialog, invoke, isDesktop, openDialog } from '../platform/index.ts'
import { allowsGitHistory } from './gitHistoryQuestion.ts'

/** The most pages in one message. The interface parses all of them without a break, so there must not be too many. */
const PAGES_PER_MESSAGE = 32

export const WIKI_PINNED_FILES: readonly string[] = [GUIDE_REL]

export interface WriteOptions {
  /** False to write without a commit. */
  commit?: boolean | undefined
  /** The text that the new one was made from. When the page holds another, or is gone, see `isStaleWrite`. */
  base?: string | undefined
}

class StaleWriteError extends Error {
  override name = 'StaleWriteError'
}

/**
 * Returns whether a write or a deletion was refused, and changed nothing, because the page no longer holds its `base`.
 */
export function isStaleWrite(error: unknown): boolean {
  return error instanceof StaleWriteError
}

export async function getWikiRoot(): Promise<string | null> {
  return isDesktop() ? (await readSetting(WIKI_ROOT_KEY)) || null : null
}

export async function setWikiRoot(path: string): Promise<void> {
  if (isDesktop()) await saveSetting(WIKI_ROOT_KEY, path)
}

/**
 * Asks the user for a folder, remembers and seeds it. Returns null when they cancel. Fails for one that must not be a
 * wiki.
 */
export async function pickWikiRoot(): Promise<string | null> {
  if (!isDesktop()) throw new Error(i18n.t('editor:wikiService.desktopOnly'))
  const title = i18n.t('page:wikiRoot.choose')
  const answer = await openDialog({ directory: true, multiple: false, title })
  const path = Array.isArray(answer) ? answer[0] : answer
  if (!path) return null
  const { hasGitHistory, hasOtherFiles } = await invoke('wiki_check_root', { root: path })
  if (hasGitHistory && path !== (await getWikiRoot()) && !(await allowsGitHistory(path))) return null
  if (hasOtherFiles && !(await allowsOtherFiles(path, title))) return null
  await setWikiRoot(path)
  await seedWiki(path)
  return path
}

/**
 * Asks the user whether the folder may become the wiki: all that lies in it is about to be committed, and some of it
 * moved.
 */
function allowsOtherFiles(folder: string, title: string): Promise<boolean> {
  const okLabel = i18n.t('page:wikiRoot.useFolder')
  return confirmDialog(i18n.t('page:wikiRoot.otherFiles', { folder }), { title, okLabel })
}

/** Adds the guide and the page folders where they are missing. */
export async function seedWiki(root: string): Promise<void> {
  if (isDesktop()) await invoke('wiki_seed', { root, lang: currentUiLanguage() })
}

export async function ensureDir(root: string, dir: string): Promise<void> {
  if (isDesktop()) await invoke('wiki_ensure_dir', { root, dir })
}

/** Call this before a page that was deleted is written again: git deletes a folder with its last file. */
export async function ensureFolderOf(root: string, rel: string): Promise<void> {
  await invoke('wiki_ensure_folder_of', { root, rel: checked(rel) })
}

export async function listTree(root: string): Promise<WikiTreeEntry[]> {
  return isDesktop() ? invoke('wiki_list_tree', { root }) : []
}

/** Returns the text of a page. For a topic with a native document this is the document's JSON text. */
export async function readFile(root: string, rel: string): Promise<string> {
  return invoke('wiki_read_file', { root, rel: checked(rel) })
}

/**
 * Returns a `readFile` for a scan: reads that are asked for in the same moment cross the bridge together, since a
 * message costs more than the page in it. A failure does not tell its reason.
 */
export function bulkReader(root: string): (rel: string) => Promise<string> {
  let gathering: { rels: string[]; texts: Promise<Array<string | null>> } | null = null
  async function send(rels: string[]): Promise<Array<string | null>> {
    await Promise.resolve()
    if (gathering?.rels === rels) gathering = null
    return invoke('wiki_read_files', { root, rels })
  }
  return async (rel) => {
    if (!gathering || gathering.rels.length === PAGES_PER_MESSAGE) {
      const rels: string[] = []
      gathering = { rels, texts: send(rels) }
    }
    const at = gathering.rels.push(checked(rel)) - 1
    const text = (await gathering.texts)[at]
    if (typeof text !== 'string') throw new Error(`Failed to read ${rel}`)
    return text
  }
}

/** Returns the page's text, or null only when there is no such page: one that exists and cannot be read still fails. */
export async function readFileIfPresent(root: string, rel: string): Promise<string | null> {
  try {
    return await readFile(root, rel)
  } catch (error) {
    const tree = await listTree(root).catch(() => null)
    if (tree === null) throw error
    // The page may have been made between the read and the listing.
    return tree.some(({ relPath }) => relPath === rel) ? readFile(root, rel) : null
  }
}

export async function writeFile(root: string, rel: string, content: string, options: WriteOptions = {}): Promise<void> {
  const { commit = true, base } = options
  await invoke('wiki_write_file', { root, rel: checked(rel), content, commit, base }).catch(rethrowTyped)
}

/** Creates a page. Fails when it exists. */
export async function createFile(
  root: string,
  rel: string,
  content: string,
  options: Pick<WriteOptions, 'commit'> & { olderMarkdown?: Uint8Array | undefined } = {},
): Promise<void> {
  await invoke('wiki_create_file', { root, rel: checked(rel), content, ...options })
}

/**
 * Deletes a page. Returns the older markdown that a topic had beside its native document, which is needed to restore
 * the topic.
 */
export function deleteFile(
  root: string,
  rel: string,
  options: WriteOptions & { renamedTo?: string | undefined } = {},
): Promise<Uint8Array | null> {
  return invoke('wiki_delete_file', { root, rel: checked(rel), ...options }).catch(rethrowTyped)
}

/** Commits the whole folder. Without a message, one is made from `rel`. */
export async function commitWiki(root: string, rel?: string | null, message?: string | null): Promise<void> {
  await invoke('wiki_commit', { root, rel: rel ?? null, message: message ?? null })
}

/**
 * Tells whether the history holds these pages. No write fails because its commit does, so whoever relies on the history
 * asks after it.
 */
export function historyOf(root: string, rels: string[]): Promise<HistoryState> {
  return invoke('wiki_history', { root, rels })
}

/**
 * Commits what is pending before a tool removes words of these pages, and fails with the reason where the history
 * cannot hold them.
 */
export async function keepInHistory(root: string, rels: string[], removed: RemovedPart): Promise<void> {
  if (removed !== 'nothing') await invoke('wiki_keep_in_history', { root, rels, removed })
}

/** Returns the picture as a data URL. */
export async function readImage(root: string, rel: string): Promise<string> {
  const { mime, data } = await invoke('wiki_read_image', { root, rel })
  return `data:${mime};base64,${data}`
}

export function validateWikiRel(rel: string): boolean {
  if (!/\.md$/i.test(rel) || /^[a-z]:|\\/i.test(rel)) return false
  return rel.split('/').every((segment) => !['', '.', '..'].includes(segment))
}

/** Returns the folders, then the pinned files, then the other files. */
export function sortWikiTree(entries: readonly WikiTreeEntry[]): WikiTreeEntry[] {
  const { compare } = new Intl.Collator('zh')
  function rank({ isDir, name }: WikiTreeEntry): number {
    if (isDir) return -1
    return WIKI_PINNED_FILES.includes(name) ? WIKI_PINNED_FILES.indexOf(name) : WIKI_PINNED_FILES.length
  }
  return entries.toSorted((a, b) => rank(a) - rank(b) || compare(a.name, b.name))
}

function checked(rel: string): string {
  if (!validateWikiRel(rel)) throw new Error(i18n.t('editor:wikiService.invalidPath'))
  return rel
}

/** Throws the error again with its type, since only its message crosses the bridge. */
function rethrowTyped(error: unknown): never {
  const message = messageOf(error)
  throw message.startsWith(STALE_WRITE_PREFIX) ? new StaleWriteError(message.slice(STALE_WRITE_PREFIX.length)) : error
}
