// The rules for a page's title, which is its file name. They hold for the user and for the assistant's tools alike.

import { GUIDE_REL } from './folders.ts'

/** Some file system refuses each of them. A line break would also break the headers and links that name the page. */
export const ILLEGAL_TITLE_CHARS = /[/\\:*?"<>|\p{Cc}\u2028\u2029]/u
/** In characters, not UTF-16 units. */
export const NAME_MAX = 80

/** The form in which names are compared. */
export function pageNameKey(name: string): string {
  return name.trim().toLowerCase()
}

/** The wiki guide has this name. */
export function isReservedPageName(name: string): boolean {
  return `${pageNameKey(name)}.md` === pageNameKey(GUIDE_REL)
}

/** The name under which the sources of no topic are listed. */
export const UNSORTED_TOPIC = '未归类'

/** Whether the name means the sources of no topic, so that no topic may have it. */
export function isUnsortedTopic(name: string): boolean {
  return [UNSORTED_TOPIC, 'unsorted', 'uncategorized'].includes(pageNameKey(name))
}
