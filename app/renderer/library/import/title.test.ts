/*
 * Checks the helpers for titles and file names with tables of inputs, mostly at the edges of their
 * rules.
 */
import { expect, test } from 'vitest'
import { cleanImportTitle, fileExtension, fileStem, isLowInfoTitle } from './title.ts'

// The limit is 120 places. After 119 letters, a blank at the cut is trimmed, and an emoji, which
// takes two places, is dropped whole.
test.each([
  ['  On\u00a0 light \nand more', 'On light'],
  ['\nOn light', '未知书名'],
  ['a'.repeat(120), 'a'.repeat(120)],
  [`${'a'.repeat(118)} bcd`, `${'a'.repeat(118)} b…`],
  [`${'a'.repeat(119)} bcd`, `${'a'.repeat(119)}…`],
  [`${'a'.repeat(119)}😀`, `${'a'.repeat(119)}…`],
])('the title %j is stored as %j', (text, title) => {
  expect(cleanImportTitle(text)).toBe(title)
})

test.each([
  [['abc', '2023-05-01', '2023年 5月', 'SCAN_0001', ' img1 ', 'Doctor Zhivago', '扫描件 3'], true],
  [['Annual report', '三体全集', '2023 report'], false],
])('the titles %j say nothing about their documents: %s', (titles, expected) => {
  expect(titles.map(isLowInfoTitle)).toEqual(titles.map(() => expected))
})

test.each([
  ['/talks/lecture.final.MP4', 'lecture.final', 'mp4'],
  ['C:\\talks\\notes', 'notes', 'c:\\talks\\notes'],
])('the file %s has the name %s and the extension %s', (path, stem, extension) => {
  // A path without a dot comes back whole, in lower case, as its extension.
  expect([fileStem(path), fileExtension(path)]).toEqual([stem, extension])
})
