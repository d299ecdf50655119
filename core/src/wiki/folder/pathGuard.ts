// The wiki ends at its folder: nothing else is read, shown or written, whoever asks, and wherever a link leads.

import { lstatSync, type Stats } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative } from 'node:path'
import { liesBelow } from '../../files/liesBelow.ts'
import { realPathOf } from '../../files/realPathOf.ts'
import { failedTo, rootFailure, WikiFailure } from './failure.ts'

export const PAGE_MAX_BYTES = 10 * 1024 * 1024
const PAGE_FILE = /\.(?:md|tiptap\.json)$/i
const IN_REPOSITORY = /(?:^|[\\/])\.git(?:[\\/]|$)/i

/**
 * Decides for every page, attachment and tool what belongs to the wiki: folders and ordinary files in it, outside any
 * `.git`. Returns the reason to refuse the path, or null if it belongs to the wiki or is free for a new file. Both paths
 * must have their links resolved; a link itself is refused.
 */
export function wikiRefusal(root: string, real: string): WikiFailure | null {
  const rel = relative(root, real)
  if ((real !== root && !liesBelow(root, real)) || IN_REPOSITORY.test(rel)) {
    return new WikiFailure('wiki 路径越界', 'Wiki path is outside the wiki folder')
  }
  const found = entryAt(real)
  if (!found || found.isDirectory()) return null
  // A named pipe would block every reader for good.
  if (!found.isFile()) return new WikiFailure(`${rel} 不是文件`, `${rel} is not a file`)
  return PAGE_FILE.test(rel) ? pageSizeRefusal(rel, found.size) : null
}

export function pageSizeRefusal(rel: string, bytes: number): WikiFailure | null {
  return bytes > PAGE_MAX_BYTES ? new WikiFailure(`页面超过 10MB: ${rel}`, `Page exceeds 10 MB: ${rel}`) : null
}

/** Returns the absolute path for `rel`. The parent folder must exist, the file need not. A link stays unresolved. */
export async function safeJoin(root: string, rel: string, requireMd: boolean): Promise<string> {
  checkRelShape(rel)
  if (requireMd && !/\.md$/i.test(rel)) throw new WikiFailure('wiki 只支持 .md 文件', 'Wiki only supports .md files')
  const folder = await canonicalRoot(root)
  const target = join(folder, rel)
  const parent = await realpath(dirname(target)).catch((error) => {
    throw failedTo('目录不存在', 'Folder not found', error)
  })
  const path = join(parent, basename(target))
  const real = entryAt(path)?.isSymbolicLink() ? realPathOf(path) : path
  // The folder counts too: a deletion removes the link, not the file to which it leads.
  const refusal = wikiRefusal(folder, parent) ?? wikiRefusal(folder, real)
  if (refusal) throw refusal
  return path
}

export function checkRelShape(rel: string): void {
  if (rel.trim() === '') throw new WikiFailure('wiki 路径为空', 'Wiki path is empty')
  if (isAbsolute(rel) || /^([\\/]|[a-z]:)/i.test(rel)) {
    throw new WikiFailure('wiki 路径不能是绝对路径', "Wiki path can't be absolute")
  }
  if (rel.split(/[\\/]/).some((segment) => ['', '.', '..'].includes(segment))) {
    throw new WikiFailure('wiki 路径非法', 'Invalid wiki path')
  }
}

/** Returns the folder's path with every symbolic link resolved. */
export async function canonicalRoot(root: string): Promise<string> {
  if (root.trim() === '') throw new WikiFailure('wiki 根目录未配置', "Wiki root folder isn't set")
  return realpath(root).catch((error) => {
    throw rootFailure(root, error)
  })
}

/**
 * Returns true if something is at the path, even a broken link. Synchronous, so that nothing changes before the caller
 * acts on the result.
 */
export function present(path: string): boolean {
  return entryAt(path) !== undefined
}

function entryAt(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false })
  } catch (error) {
    throw failedTo('读取文档状态失败', 'Failed to read document status', error)
  }
}
