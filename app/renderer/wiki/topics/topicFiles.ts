// Makes and deletes topic pages. Writing to the wiki folder is still to come: until then every attempt says so.

import { i18n } from '../../i18n/index.ts'
import type { TopicStatus } from '../wikiIndex.ts'

/** The title is the name of the page's file. */
export function isValidTopicTitle(title: string): boolean {
  return title.trim() !== '' && !title.startsWith('.') && !/[/\\:*?"<>|]/.test(title)
}

export function titleRuleMessage(): string {
  return i18n.t('topics:errors.titleRule')
}

/** Answers the path of the new page, which lists these sources. */
export async function createTopicFile(
  _root: string,
  _title: string,
  _status: TopicStatus,
  _bookIds: readonly string[],
): Promise<string> {
  throw new Error(i18n.t('app:notYet.topics'))
}

export async function deleteFile(_root: string, _rel: string): Promise<void> {
  throw new Error(i18n.t('app:notYet.topics'))
}

export async function refreshWikiTreeAndIndex(): Promise<void> {
  throw new Error(i18n.t('app:notYet.topics'))
}
