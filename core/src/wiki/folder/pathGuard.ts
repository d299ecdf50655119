// Checks every path that a wiki command gets, so that nothing outside the folder can be read, written or deleted, not
// even through a symbolic link.

import { lstatSync, type Stats } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join } from 'node:path'
import { liesBelow } from '../../files/liesBelow.ts'
import { failedTo, rootFailure, WikiFailure } from './failure.ts'

/** Returns the absolute path for `rel`. The parent folder must exist, the file need not. */
export async function safeJoin(root: string, rel: string, requireMd: boolean): Promise<string> {
  checkRelShape(rel)
  if (requireMd && !/\.md$/i.test(rel)) throw new WikiFailure('wiki 只支持 .md 文件', 'Wiki only supports .md files')
  const folder = await canonicalRoot(root)
  const target = join(folder, rel)
  const parent = await realpath(dirname(target)).catch((error) => {
    throw failedTo('目录不存在', 'Folder not found', error)
  })
  checkWithin(parent, folder)

  const path = join(parent, basename(target))
  if (entryAt(path)?.isSymbolicLink()) {
    const linked = await realpath(path).catch((error) => {
      throw failedTo('读取失败', 'Failed to read', error)
    })
    checkWithin(linked, folder)
  }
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

/** Returns true if the path is `root` or lies below it. Both must have their links resolved. */
export function within(path: string, root: string): boolean {
  return path === root || liesBelow(root, path)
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

function checkWithin(path: string, root: string): void {
  if (!within(path, root)) throw new WikiFailure('wiki 路径越界', 'Wiki path is outside the wiki folder')
}
