// The rules for a page's title, which is its file name. They hold for the user and for the assistant's tools alike.

import { GUIDE_REL, NATIVE_TOPIC_SUFFIX } from './folders.ts'

/**
 * Each of these characters is invalid on some file system. A line break would also break headers and links with the
 * name.
 */
export const ILLEGAL_TITLE_CHARS = /[/\\:*?"<>|\p{Cc}\u2028\u2029]/u
/** The most characters of a title, which are not UTF-16 units. */
export const NAME_MAX = 80
/** The title names the page's file, and file systems take 255 bytes for that. */
export const NAME_BYTES_MAX = 255 - NATIVE_TOPIC_SUFFIX.length

/** Returns the key by which names are compared: two names with equal keys are the same. */
export function pageNameKey(name: string): string {
  return name.trim().toLowerCase()
}

/** Returns true for the name of the wiki's guide. */
export function isReservedPageName(name: string): boolean {
  return `${pageNameKey(name)}.md` === pageNameKey(GUIDE_REL)
}

/** The name under which the sources of no topic are listed. */
export const UNSORTED_TOPIC = '未归类'

/** Returns true if the name means the sources without a topic. No topic may have such a name. */
export function isUnsortedTopic(name: string): boolean {
  return [UNSORTED_TOPIC, 'unsorted', 'uncategorized'].includes(pageNameKey(name))
}
