/*
 * Checks how the file of a shown page is matched to an entry of a small nested table of contents.
 * Each row gives the file, the expected label and the ids already reached. Label and link are then
 * looked up with the same arguments, so both must agree on whether an entry exists.
 */
import { expect, test } from 'vitest'
import type { TocEntry } from '../../library/book.ts'
import { findTocHref, findTocLabel } from './toc.ts'

const entry = (label: string, href: string, subitems: TocEntry[] = []): TocEntry => ({
  id: label,
  label,
  href,
  subitems,
})

/**
 * Winter and Spring share the fragment top, so only the file tells them apart, and %20 must be
 * decoded before it equals the space in the requested name.
 */
const toc = [
  entry('Part one', 'Text/part1.xhtml', [entry('Ponds', 'Text/ch1.xhtml#ponds'), entry('Ice', 'Text/ch1.xhtml#ice')]),
  entry('Winter', 'Text/ch2.xhtml#top'),
  entry('Spring', 'Text/ch%202.xhtml#top'),
  entry('Notes', 'notes.xhtml'),
]

test.each<[what: string, href: string, label: string, reached?: string[]]>([
  ['the very same link', 'Text/part1.xhtml', 'Part one'],
  ['a file whose entries all point inside it, before the first', 'Text/ch1.xhtml', 'Ponds'],
  ['the same file, after its second entry', 'Text/ch1.xhtml', 'Ice', ['ponds', 'ice']],
  ['a fragment that other files have too', 'Text/ch2.xhtml', 'Winter'],
  ['an encoded name', 'Text/ch 2.xhtml', 'Spring'],
  ['a link written from the folder of the contents', 'Text/notes.xhtml', 'Notes'],
  ['a file that no entry names', 'Text/cover.xhtml', ''],
  ['a file whose name only ends alike', 'Text/footnotes.xhtml', ''],
  ['a page that is not known yet', '', ''],
])('the chapter is right for %s', (_name, href, label, reached = []) => {
  const hasReached = (id: string) => reached.includes(id)
  expect(findTocLabel(toc, href, hasReached)).toBe(label)
  // An empty label stands for no entry, and then the link must be null.
  expect(findTocHref(toc, href, hasReached) === null).toBe(label === '')
})
