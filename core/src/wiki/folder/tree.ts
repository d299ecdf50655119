// Lists the folders and pages of a wiki folder, and makes folders in it.

import type { Dirent } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { removeIfAbandonedDraft } from '../../files/replaceFile.ts'
import type { WikiTreeEntry } from '../folderProtocol.ts'
import { NATIVE_TOPIC_SUFFIX, QUESTIONS_DIR, topicNativeRel } from '../folders.ts'
import { folderFailure, listFailure, rootFailure, WikiFailure } from './failure.ts'
import { canonicalRoot, checkRelShape, safeJoin } from './pathGuard.ts'

const MAX_DEPTH = 8

/**
 * Lists a folder before its contents. If a folder cannot be read, its entry has the reason. Hidden files, and files
 * that are not pages, are left out. Also deletes old drafts of interrupted writes.
 */
export async function wikiListTree(root: string): Promise<WikiTreeEntry[]> {
  const folder = await canonicalRoot(root)
  const children = await readdir(folder, { withFileTypes: true }).catch((error) => {
    throw rootFailure(root, error)
  })
  return list(folder, '', 0, children)
}

export async function wikiEnsureDir(root: string, dir: string): Promise<void> {
  checkRelShape(dir)
  if (/[\\/]/.test(dir)) {
    throw new WikiFailure('只支持根下的一级目录', 'Only top-level folders under the root are supported')
  }
  await mkdir(join(await canonicalRoot(root), dir), { recursive: true }).catch((error) => {
    throw folderFailure(dir, error)
  })
}

/** Creates the folders above a page that are missing. */
export async function wikiEnsureFolderOf(root: string, rel: string): Promise<void> {
  for (const { index } of rel.matchAll(/\//g)) {
    const dir = rel.slice(0, index)
    await mkdir(await safeJoin(root, dir, false), { recursive: true }).catch((error) => {
      throw folderFailure(dir, error)
    })
  }
}

/** `prefix` is the folder's path from the root with its final slash, or empty. */
async function list(folder: string, prefix: string, depth: number, children: Dirent[]): Promise<WikiTreeEntry[]> {
  const rels = new Set(children.map(({ name }) => prefix + name))
  const listed = children.map(async (child): Promise<WikiTreeEntry[]> => {
    const [path, relPath] = [join(folder, child.name), prefix + child.name]
    if (child.name.startsWith('.')) {
      await removeIfAbandonedDraft(path)
      return []
    }
    if (child.isDirectory()) {
      const entry: WikiTreeEntry = { relPath, name: child.name, isDir: true, mtimeMs: null }
      if (depth + 1 >= MAX_DEPTH) return [entry]
      return readdir(path, { withFileTypes: true }).then(
        async (grandchildren) => [entry, ...(await list(path, `${relPath}/`, depth + 1, grandchildren))],
        (error) => {
          const failure = listFailure(relPath, error)
          return [failure ? { ...entry, failure: failure.texts } : entry]
        },
      )
    }
    const pageRel = pageOfFile(relPath, rels)
    if (pageRel === null) return []
    return [{ relPath: pageRel, name: pageRel.slice(prefix.length), isDir: false, mtimeMs: await mtime(path) }]
  })
  return (await Promise.all(listed)).flat()
}

/** Returns the page to which a file belongs. Null for a topic's markdown beside its native document. */
function pageOfFile(rel: string, siblings: ReadonlySet<string>): string | null {
  if (rel.startsWith(`${QUESTIONS_DIR}/`) && rel.endsWith(NATIVE_TOPIC_SUFFIX)) {
    return `${rel.slice(0, -NATIVE_TOPIC_SUFFIX.length)}.md`
  }
  const twin = topicNativeRel(rel)
  return /\.md$/i.test(rel) && (twin === null || !siblings.has(twin)) ? rel : null
}

function mtime(path: string): Promise<number | null> {
  return stat(path).then(
    ({ mtimeMs }) => Math.trunc(mtimeMs),
    () => null,
  )
}
