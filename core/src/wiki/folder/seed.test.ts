/*
 * Seeds real temporary folders and checks what is written, committed or left alone. Most tests
 * call `wikiSeed` and then read the folder; one calls `updateGuide` directly, and the last
 * compares the texts of the two guides.
 */
import { createHash } from 'node:crypto'
import { readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SEED_CLAUDE_EN } from './guide.en.ts'
import { SEED_CLAUDE } from './guide.zh.ts'
import { wikiSeed } from './seed.ts'
import { folderForTest } from './testing/testFolder.ts'
import { updateGuide } from './updateGuide.ts'

test('a new wiki folder gets its guide and page folders, and a second run changes nothing', async () => {
  const folder = folderForTest({ 'concepts/Light.md': 'mine' })
  await wikiSeed(folder.root, 'en')
  // The other language shows that an existing guide is kept, and the single commit below that the
  // second run records nothing.
  await wikiSeed(folder.root, 'zh')
  expect([folder.read('CLAUDE.md'), folder.commits(), folder.git('ls-files').split('\n')]).toEqual([
    SEED_CLAUDE_EN,
    ['wiki: 初始化知识库骨架'],
    [
      'CLAUDE.md',
      'concepts/.gitkeep',
      'concepts/Light.md',
      ...['entities', 'excerpts', 'questions', 'sources'].map((dir) => `${dir}/.gitkeep`),
    ],
  ])
})

test('an older guide is updated in its language, unless it was edited', async () => {
  const folder = folderForTest({ 'old.md': 'Old guide', 'edited.md': 'Old guide!' })
  // The hash of a former guide leads to its language. Passing a map of its own lets the test use a
  // short text as the old guide.
  const former = new Map([[createHash('sha256').update('Old guide').digest('hex'), 'en' as const]])
  // The edited file goes first: its hash is not in the map, so nothing is renewed until the second
  // round.
  for (const name of ['edited.md', 'old.md']) {
    await updateGuide(join(folder.root, name), former)
    const renewed = folder.read('old.md') === SEED_CLAUDE_EN
    expect([renewed, folder.read('edited.md')]).toEqual([name === 'old.md', 'Old guide!'])
  }
})

test('a file with the name of a page folder stops the seeding', async () => {
  const folder = folderForTest({ sources: '' })
  await expect(wikiSeed(folder.root, '')).rejects.toThrow('Failed to create sources: ')
  // The guide and `questions` were made before the failure and stay. An empty language gives the
  // Chinese guide.
  expect([readdirSync(folder.root), folder.read('CLAUDE.md')]).toEqual([
    ['CLAUDE.md', 'questions', 'sources'],
    SEED_CLAUDE,
  ])
})

test.skipIf(process.platform === 'win32')('nothing is written through a link that leaves the folder', async () => {
  const [folder, outside] = [folderForTest({ 'questions/a.md': '' }), folderForTest()]
  symlinkSync(join(outside.root, 'guide.md'), join(folder.root, 'CLAUDE.md'))
  symlinkSync(join(outside.root, 'keep'), join(folder.root, 'questions/.gitkeep'))
  // This link leads to a folder that exists, so making `concepts` succeeds and only the check of
  // the resolved `.gitkeep` path prevents a write outside.
  symlinkSync(outside.root, join(folder.root, 'concepts'))
  await wikiSeed(folder.root, 'en')
  expect([readdirSync(outside.root), folder.exists('entities/.gitkeep')]).toEqual([[], true])
})

test('the Chinese and the English guide have the same headings, rules and list items in the same order', () => {
  // Each match keeps its marker, so a heading of another level or a rule with another number makes
  // the outlines differ.
  const outline = (guide: string) => guide.match(/^(#+|-|\d\.|\|) /gm)
  expect(outline(SEED_CLAUDE)).toEqual(outline(SEED_CLAUDE_EN))
})
