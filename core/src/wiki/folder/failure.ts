// Errors of the wiki folder. Each has its message in both languages, from which the main process chooses.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { messageOf } from '../../messageOf.ts'

export class WikiFailure extends Error {
  override name = 'WikiFailure'
  readonly texts: BothLanguages

  constructor(zh: string, en: string) {
    super(en)
    this.texts = { zh, en }
  }
}

const DISK_FULL = { zh: '磁盘已满', en: 'the disk is full' }
const NO_PERMISSION = { zh: '没有权限', en: 'permission denied' }

/** Errors that the user can mend. The system's messages for them are in English and name a hidden draft. */
const PLAIN_REASONS: Record<string, BothLanguages> = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EROFS: { zh: '文件夹是只读的', en: 'the folder is read-only' },
  EACCES: NO_PERMISSION,
  EPERM: NO_PERMISSION,
  ENAMETOOLONG: { zh: '名称太长', en: 'the name is too long' },
}

/** The message says first what could not be done, then why. */
export function failedTo(zh: string, en: string, cause: unknown): WikiFailure {
  const plain = PLAIN_REASONS[codeOf(cause)]
  return new WikiFailure(`${zh}: ${plain?.zh ?? messageOf(cause)}`, `${en}: ${plain?.en ?? messageOf(cause)}`)
}

export function rootFailure(root: string, cause: unknown): WikiFailure {
  const [zh, en] = ['读取 wiki 根目录失败', 'Failed to read wiki root folder']
  if (codeOf(cause) !== 'ENOENT') return failedTo(zh, en, cause)
  return new WikiFailure(`${zh}: ${root} 已不在原处`, `${en}: ${root} is no longer there`)
}

export function readFailure(rel: string, cause: unknown): WikiFailure {
  return failedTo(`读取 ${rel} 失败`, `Failed to read ${rel}`, cause)
}

/** Returns null for a folder that was just deleted, since nothing is missing from the list then. */
export function listFailure(dir: string, cause: unknown): WikiFailure | null {
  return codeOf(cause) === 'ENOENT' ? null : readFailure(dir, cause)
}

export function writeFailure(rel: string, cause: unknown): WikiFailure {
  return failedTo(`写入 ${rel} 失败`, `Failed to write ${rel}`, cause)
}

export function folderFailure(dir: string, cause: unknown): WikiFailure {
  return failedTo(`创建 ${dir} 失败`, `Failed to create ${dir}`, cause)
}

/** Returns the error with its message in this language. Errors other than `WikiFailure` are returned unchanged. */
export function inLanguage(error: unknown, language: UiLanguage): unknown {
  return error instanceof WikiFailure ? new Error(error.texts[language]) : error
}

function codeOf(error: unknown): string {
  return (error as NodeJS.ErrnoException | null)?.code ?? ''
}
