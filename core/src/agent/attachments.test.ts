/*
 * Pins the order of the lookup: photo.HEIC is an image despite its octet-stream type, while
 * application/msword without an extension gives only other.
 */
import { expect, test } from 'vitest'
import { attachmentKind } from './attachments.ts'

test.each([
  ['Report.PDF', '', 'pdf'],
  ['photo.HEIC', 'application/octet-stream', 'image'],
  ['slides.key', '', 'office'],
  ['notes', 'text/plain', 'text'],
  ['book', 'application/epub+zip', 'epub'],
  ['archive.tar.gz', '', 'other'],
  ['letter', 'application/msword', 'other'],
])('%s (%s) is of kind %s', (name, mime, kind) => {
  expect(attachmentKind(name, mime)).toBe(kind)
})
