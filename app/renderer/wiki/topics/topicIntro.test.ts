/*
 * Checks how the lines of the intro file are recognised, added, removed and restored. The first
 * tests call the text functions on plain strings, and the later ones run the file functions
 * against a wiki that `resetWiki` sets up. In both halves, what a removal returns is what the
 * matching restore takes.
 */
import { expect, test } from 'vitest'
import { resetWiki } from '../testing/testWiki.ts'
import { appendIntro, introTitles, removeIntros, restoreIntros, TOPIC_INTRO_HEADER } from './introLines.ts'
import {
  addTopicIntro,
  dropTopicIntros,
  readTopicIntro,
  restoreTopicIntros,
  rewriteTopicIntro,
  saveTopicIntro,
} from './topicIntro.ts'

const REL = '主题介绍.md'

test('a list item that begins with a link introduces a topic, and no other line does', () => {
  const lines = [
    '- [[A]]：a',
    '\t* [[questions/B.MD|b]] b',
    '+ [[ C#part ]]',
    '- [[C# basics#part]]',
    '- [[D [draft] 2]]',
    '[[no marker]]',
    '-[[no blank]]',
    '- see [[later]]',
    '- [[#anchor]]',
    '````',
    '~~~',
    '- [[code]]',
    '```',
    '- [[E]]',
  ]
  // The known titles settle what "#" means: "C#part" is no page, so it leads to C, while "C#
  // basics#part" leads to "C# basics" and not to C.
  expect(introTitles(lines.join('\n'), ['C', 'C# basics'])).toEqual(['A', 'B', 'C', 'C# basics', 'D [draft] 2', 'E'])
})

test.each([
  ['an empty file', '\n', '- [[T]]：t\n'],
  ['below the last line', '- [[A]]：a\n\n\n', '- [[A]]：a\n- [[T]]：t\n'],
  ['apart from a paragraph, with its line breaks', 'One\r\nTwo', 'One\r\nTwo\r\n\r\n- [[T]]：t\r\n'],
  ['not twice', '* [[T|mine]] my words', '* [[T|mine]] my words'],
])('the intro line of a new topic goes to the right place: %s', (_name, before, after) => {
  // `addTopicIntro` compares the text before and after, so a topic that has a line, even under an
  // alias, must leave the text exactly as it was.
  expect(appendIntro(before, 'T', 't')).toBe(after)
})

test('all removed lines go back to their places, unless the topic has a new one', () => {
  const text = ['# Mine', '- [[A]]：a', '- [[B]]：b', '- [[C]]：c', '- [[A]]：more', ''].join('\r\n')
  const { text: rest, removed } = removeIntros(text, ['C', 'A'])
  // The removed lines are passed in reverse, so restoring may not depend on their order.
  expect([rest, restoreIntros(rest, removed.toReversed())]).toEqual(['# Mine\r\n- [[B]]：b\r\n', text])
  // A has a new line, so neither of its two old ones returns.
  expect(restoreIntros('- [[A]]：new', removed)).toBe('- [[A]]：new\n- [[C]]：c')
})

test('the intro file is created with its first line, and lines added at the same moment all arrive', async () => {
  const wiki = await resetWiki({ 'questions/C# basics.md': '' })
  // Without a file the transform must not run, or "unwanted" would create one.
  await rewriteTopicIntro(wiki.root, () => 'unwanted')
  expect([await dropTopicIntros(wiki.root, ['C']), await readTopicIntro(wiki.root)]).toEqual([[], null])

  await Promise.all([addTopicIntro(wiki.root, 'C# basics', 'sharp'), addTopicIntro(wiki.root, 'C', 'plain')])
  // Dropping C must spare "C# basics", whose page exists and so makes the whole name a title.
  const removed = await dropTopicIntros(wiki.root, ['C'])
  expect(wiki.read(REL)).toBe(`${TOPIC_INTRO_HEADER}\n- [[C# basics]]：sharp\n`)

  wiki.remove(REL)
  await restoreTopicIntros(wiki.root, removed)
  expect(wiki.read(REL)).toBe(`${TOPIC_INTRO_HEADER}\n- [[C]]：plain\n`)
})

test('a file that cannot be read is neither taken for missing nor saved over', async () => {
  const wiki = await resetWiki({ [REL]: 'mine' })
  wiki.fail('wiki_read_file')
  await expect(readTopicIntro(wiki.root)).rejects.toThrow('disk failure')
  // Saving reads the file first, so the failed read stops it before anything is written.
  await expect(saveTopicIntro(wiki.root, 'new', '')).rejects.toThrow('disk failure')
  expect(wiki.read(REL)).toBe('mine')
})
