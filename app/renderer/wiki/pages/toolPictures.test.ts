// The test tries random markdown, since an address must be found in every form in which the page's parser reads one.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { holdNewAddresses, isHeldAddress, isWebAddress } from '@quillmere/core/wiki/toolAddresses.ts'
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../db/testing/testDatabase.ts'
import { markdownToDoc } from '../format/markdown.ts'

const PIECES = [
  ...['![a](', '![](', '](', '](<', ')', '>', '<', '(', '[r]: ', '![a][r]', '"t"', ' ', '\n', '\n\n', '\t', '\u00a0'],
  ...[
    'https://h.test/x',
    'HTTPS://h.test/',
    '//h.test/y',
    'https\\://',
    'http:',
    '\\',
    '\\)',
    '\\>',
    '\\|',
    'words',
    '中',
  ],
  ...['| ', ' |', '\n|---|---|\n', '> ', '- ', '`', '*', '[[', ']]', '$', '&amp;', ':::card\n', '\n:::\n'],
]

function randomMarkdown(seed: number): string {
  let state = seed
  function next(below: number): number {
    // The sequence depends on the seed alone, so a spelling that fails comes up again on the next
    // run.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return Math.floor((state / 2 ** 31) * below)
  }
  const pieces = Array.from({ length: 3 + next(14) }, () => PIECES[next(PIECES.length)])
  // The fixed opening makes a picture likely. The 3 to 16 random pieces after it may close it,
  // break it or begin another.
  return `![a](${pieces.join('')})`
}

function picturesIn({ type, attrs, content = [] }: EditorNode): string[] {
  return type === 'image' ? [String(attrs?.src).trim()] : content.flatMap(picturesIn)
}

test('no spelling of an address lets a picture load that a tool has written', async () => {
  const { connection } = await openTestDatabase()
  const seeds = Array.from({ length: 5000 }, (_, index) => (index + 1) * 7919)
  const loading: string[] = []
  let tried = 0
  for (const markdown of seeds.map(randomMarkdown)) {
    const addresses = picturesIn(markdownToDoc(markdown)).filter(isWebAddress)
    if (addresses.length === 0) continue
    tried += addresses.length
    // Without this, an address held for an earlier text would hide that the present text's own was
    // missed.
    await connection.execute('DELETE FROM tool_addresses')
    await holdNewAddresses(connection, '', markdown)
    // The whole text is noted rather than the address, since the spelling around the address is
    // what went wrong.
    for (const address of addresses) if (!(await isHeldAddress(connection, address))) loading.push(markdown)
  }
  expect(loading).toEqual([])
  // Texts without a web picture are skipped, so a parser that found hardly any would leave
  // `loading` empty and prove nothing.
  expect(tried).toBeGreaterThan(200)
})
