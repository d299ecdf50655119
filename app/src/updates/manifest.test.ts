/*
 * Checks the small YAML reader against a whole manifest, the ways of writing the notes, and texts
 * that must be refused.
 */
import { expect, test } from 'vitest'
import { parseUpdateManifest } from './manifest.ts'

const FILES = 'files:\n  - url: a.zip\n    sha512: abc=\n'

test('a manifest is read in the form in which the feed writes it', () => {
  const text = `# made by the release script
version: 1.4.0
files:
  - url: Quillmere-1.4.0-arm64.zip
    sha512: 'abc+/=='
    size: 104857600
    blockMapSize: 1024

  -
    url: "Quillmere-1.4.0.dmg"
    sha512: def==
  - url: without-a-digest.zip
path: Quillmere-1.4.0-arm64.zip
releaseNotes: |-
  Pages load faster.

    - and so do books
releaseDate: '2026-12-01T08:00:00.000Z'
`
  // The entry without a digest and the unknown `blockMapSize` are dropped. The notes lose the
  // indent of their shallowest line, so a bullet four spaces in keeps two.
  expect(parseUpdateManifest(text.replaceAll('\n', '\r\n'))).toEqual({
    version: '1.4.0',
    files: [
      { url: 'Quillmere-1.4.0-arm64.zip', sha512: 'abc+/==', size: 104857600 },
      { url: 'Quillmere-1.4.0.dmg', sha512: 'def==' },
    ],
    path: 'Quillmere-1.4.0-arm64.zip',
    releaseNotes: 'Pages load faster.\n\n  - and so do books',
    releaseDate: '2026-12-01T08:00:00.000Z',
  })
})

// A lone quote has no partner and stays, and so does the unknown escape `\d`.
test.each([
  ['>\n  one\n  two\n', 'one two'],
  ['|+\n    one\n\n', 'one'],
  ["'it''s'", "it's"],
  ['"a\\tb\\n\\"c\\" \\\\ \\d"', 'a\tb\n"c" \\ \\d'],
  ["'", "'"],
  ['plain # and not a comment', 'plain # and not a comment'],
  ['   ', undefined],
])('the release notes are read when they are written as %j', (written, notes) => {
  expect(parseUpdateManifest(`version: 1.0.0\nreleaseNotes: ${written}\n${FILES}`).releaseNotes).toBe(notes)
})

// In turn: no files, a file without a digest, no version, and no manifest at all.
test.each([['version: 1.0.0'], ['version: 1.0.0\nfiles:\n  - url: a.zip\n'], [FILES], ['<html>Not found</html>']])(
  '%j is no manifest',
  (text) => expect(() => parseUpdateManifest(text)).toThrow('更新清单格式不对（缺 version 或 files）'),
)
