// A failure of the wiki folder carries its message in both languages: the main process picks one when it answers.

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

/** Says what could not be done, then the reason in the words of the system. */
export function failedTo(zh: string, en: string, cause: unknown): WikiFailure {
  return new WikiFailure(`${zh}: ${messageOf(cause)}`, `${en}: ${messageOf(cause)}`)
}

export function readFailure(rel: string, cause: unknown): WikiFailure {
  return failedTo(`读取 ${rel} 失败`, `Failed to read ${rel}`, cause)
}

export function writeFailure(rel: string, cause: unknown): WikiFailure {
  return failedTo(`写入 ${rel} 失败`, `Failed to write ${rel}`, cause)
}

export function folderFailure(dir: string, cause: unknown): WikiFailure {
  return failedTo(`创建 ${dir} 失败`, `Failed to create ${dir}`, cause)
}

/** The error to hand to the user; any other than a `WikiFailure` stays as it is. */
export function inLanguage(error: unknown, language: UiLanguage): unknown {
  return error instanceof WikiFailure ? new Error(error.texts[language]) : error
}
