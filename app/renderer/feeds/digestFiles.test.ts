/*
 * Runs the screens' reader of briefings on a prepared wiki folder and on headers given as text.
 * The first test holds its result against that of the tools' parser. The others cover headers
 * changed by hand and the mark that an edit leaves.
 */
import { parseDigestFile, serializeDigest } from '@quillmere/core/tools/briefing/digest.ts'
import { expect, test } from 'vitest'
import { resetWiki } from '../wiki/testing/testWiki.ts'
import { editedDigestHead, listDigestDates, loadDigestDoc, parseDigestDoc } from './digestFiles.ts'

const DATE = '2026-03-02'

test('the screens list the days of the folder, and read a written briefing as the tools do', async () => {
  const meta = { date: DATE, windowStart: 60_000, windowEnd: 119_999, generatedAt: 130_000, generator: 'builtin' }
  const text = serializeDigest({ ...meta, editedByUser: true }, 'Ice.')
  // Only the first of these counts. The last one makes `2026-03-03.md` a folder, so reading it
  // fails and gives null.
  const others = ['2026-03-01.md', 'notes.md', 'old/2026-01-01.md', '2026-03-03.md/inner.md']
  const { root } = await resetWiki({
    [`digests/${DATE}.md`]: text,
    ...Object.fromEntries(others.map((name) => [`digests/${name}`, 'Text.\n'])),
  })
  expect(await listDigestDates(root)).toEqual(['2026-03-01', DATE])
  expect(await loadDigestDoc(root, DATE)).toEqual(parseDigestFile(text, DATE))
  expect(await loadDigestDoc(root, '2026-03-03')).toBeNull()
})

test('if a header changed by hand repeats a key, the first line with a value counts; only "true" is true', () => {
  // The space before its colon keeps `generator : no` from matching, so the quoted line is the
  // first found.
  const head =
    '\uFEFF---\ngenerator : no\ngenerator: "me"\ngenerator: you\nwindow_end: soon\nedited_by_user: TRUE\n---\n'
  expect(parseDigestDoc(`${head}\n\nIce.\n`, DATE)).toEqual({
    meta: { date: DATE, windowStart: null, windowEnd: null, generatedAt: null, generator: 'me', editedByUser: false },
    body: 'Ice.\n',
  })
})

// The key is replaced in place, added with the header's own line endings, or put in a new header.
test.each([
  ['---\nedited_by_user: false\n# mine\n---\n', '---\nedited_by_user: true\n# mine\n---\n'],
  ['---\r\nkind: digest\r\n---\r\n', '---\r\nkind: digest\r\nedited_by_user: true\r\n---\r\n'],
  ['', '---\nedited_by_user: true\n---\n'],
])('an edit marks the header %j and keeps the rest', (head, edited) => {
  expect(editedDigestHead(head)).toBe(edited)
})
