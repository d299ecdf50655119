// Decides what a page may be called. Links find a page by its file name alone, so a name must be free in every folder,
// letter case ignored.

import type { UiLanguage } from '@quillmere/core/language.ts'
import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { NATIVE_TOPIC_SUFFIX } from '@quillmere/core/wiki/folders.ts'
import {
  ILLEGAL_TITLE_CHARS,
  isReservedPageName,
  NAME_BYTES_MAX,
  NAME_MAX,
  pageNameKey,
} from '@quillmere/core/wiki/titleRules.ts'
import { currentUiLanguage } from '../../i18n/index.ts'

export const UNTITLED_BOOK_PAGE_NAMES: Readonly<Record<UiLanguage, string>> = {
  zh: '未命名资料',
  en: 'Untitled source',
}

/** Makes any text a file name, which may be empty. One that the user has typed may be longer than the program's own. */
export function cleanPageTitle(text: string, maxCharacters = NAME_MAX): string {
  const words = text.split(ILLEGAL_TITLE_CHARS).join(' ').replace(/\s+/g, ' ')
  // A file whose name begins with a dot is hidden from the listing.
  const name = [...words.replace(/^[. ]+/, '')].slice(0, maxCharacters).join('')
  const { read } = new TextEncoder().encodeInto(name, new Uint8Array(NAME_BYTES_MAX))
  return name.slice(0, read).trim()
}

export function untitledBookPageName(language = currentUiLanguage()): string {
  return UNTITLED_BOOK_PAGE_NAMES[language]
}

/** Returns a free name, without folder and ".md", for a page that is called after a source. */
export function bookPageFileName(bookTitle: string, takenTitles: Iterable<string>): string {
  const taken = new Set([...takenTitles].map(pageNameKey))
  const base = cleanPageTitle(bookTitle) || untitledBookPageName()
  return firstFreeName(base, (name) => taken.has(pageNameKey(name)) || isReservedPageName(name))
}

/** Returns the first free name among "base", "base 2", "base 3" and so on. */
export function firstFreeName(base: string, isTaken: (name: string) => boolean): string {
  let name = base
  for (let number = 2; isTaken(name); number++) name = `${base} ${number}`
  return name
}

/** Returns the names of the tree's files without their extensions, also of those that the index leaves out. */
export function treeFileTitles(entries: readonly WikiTreeEntry[], excludedRels: Iterable<string> = []): string[] {
  const excluded = new Set(excludedRels)
  return entries
    .filter(({ isDir, relPath }) => !isDir && !excluded.has(relPath))
    .map(({ name }) =>
      name.endsWith(NATIVE_TOPIC_SUFFIX) ? name.slice(0, -NATIVE_TOPIC_SUFFIX.length) : name.replace(/\.[^.]*$/, ''),
    )
}
