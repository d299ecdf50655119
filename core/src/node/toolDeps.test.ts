/*
 * Checks the tools' access to settings, sources and wiki files, with a new folder and database for
 * each test. `open` writes the folder's path into the settings and builds the tools on the same
 * connection. A test can therefore change rows or files behind the tools' back and see what the
 * next call makes of it.
 */
import { existsSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import { newestDatabase } from '../db/testing/databaseAt.ts'
import { makeTestFolder } from '../wiki/folder/testing/testFolder.ts'
import type { FolderFiles } from '../wiki/folder/testing/testFolderTypes.ts'
import { createNodeToolDeps, NO_WIKI_ROOT } from './toolDeps.ts'

async function open(files: FolderFiles = {}) {
  const wiki = makeTestFolder(files)
  // Registers the clean-up with the test that is running, so `open` has to be called inside one.
  onTestFinished(wiki.dispose)
  const { connection, insert } = await newestDatabase()
  const set = (key: string, value: string) =>
    connection.execute('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', [key, value])
  await set('wiki_root', wiki.root)
  return { deps: createNodeToolDeps(connection), wiki, insert, set, connection }
}

test('a change of the language or the wiki folder counts from the next call on', async () => {
  const { deps, set } = await open()
  expect([await deps.uiLanguage(), await deps.listDigests()]).toEqual(['zh', []])
  await set('ui_language', 'en')
  // An empty path counts as no folder, which must raise an error instead of giving an empty list.
  await set('wiki_root', '')
  expect(await deps.uiLanguage()).toBe('en')
  await expect(deps.listDigests()).rejects.toThrow(NO_WIKI_ROOT)
})

test('a missing wiki folder is an error: it does not count as empty and is not created', async () => {
  const { deps, wiki } = await open()
  // The setting still points to the removed folder. `dispose` runs once more when the test ends.
  wiki.dispose()
  await expect(deps.listDigests()).rejects.toThrow('已不在原处')
  await expect(deps.writeDigest('2024-01-05', 'x')).rejects.toThrow('已不在原处')
  expect(existsSync(wiki.root)).toBe(false)
})

test('sources are listed newest first, and one with a blank text is read from its transcript', async () => {
  const { deps, insert } = await open()
  // Both sources share this address, so the search by address has to choose the newer one, "talk".
  const url = 'https://talks.example/1'
  await insert('books', [
    {
      id: 'essay',
      title: 'Essay',
      author: 'Ada',
      file_path: 'e.txt',
      format: 'article',
      source_url: url,
      created_at: 1,
    },
    { id: 'talk', title: 'Talk', author: '', file_path: url, format: 'transcript', source_url: url, created_at: 2 },
  ])
  await insert('content_raw', [
    { book_id: 'essay', raw_text: ' Whole. ' },
    { book_id: 'talk', raw_text: ' \n' },
  ])
  // The three cases of a cleaned line: the first is used, the empty one is left out, and null
  // falls back to the segment's own text, "um 2".
  const cleaned = ['One.', '', null]
  await insert(
    'transcript_segments',
    cleaned.map((clean_text, idx) => ({
      book_id: 'talk',
      idx,
      start_ms: 0,
      end_ms: 1,
      text: `um ${idx}`,
      clean_text,
    })),
  )
  const talk = { id: 'talk', title: 'Talk', format: 'transcript', filePath: url, sourceUrl: url, createdAt: 2 }
  // The strict comparison also proves that an empty author leaves no `author` field, not even an
  // undefined one.
  expect(await deps.findBookBySourceUrl(url)).toStrictEqual({ ...talk, topicId: null, transcriptReady: true })
  expect(await deps.listBooks()).toMatchObject([talk, { id: 'essay', author: 'Ada', transcriptReady: false }])
  expect(await Promise.all(['essay', 'talk', 'none'].map(deps.getBookRawText))).toEqual([' Whole. ', 'One.\num 2', ''])
})

test('files that only look like a briefing, a topic or a summary are ignored', async () => {
  // In turn: a date without leading zeros, a day that does not exist, no date at all, a temporary
  // file, and a folder named like a briefing.
  const lookAlikes = ['2024-1-5.md', '2024-02-30.md', 'notes.md', '.2024-01-05.md.tmp', '2024-01-07.md/x.md']
  const { deps } = await open({
    ...Object.fromEntries(lookAlikes.map((name) => [`digests/${name}`, ''])),
    ...Object.fromEntries(['A.md', 'A.tiptap.json', 'B.MD', '.hidden.md'].map((name) => [`questions/${name}`, ''])),
    'digests/2024-01-06.md': '---\nedited_by_user: true\n---\n',
    'digests/2023-12-31.md': '',
    '输出/Dreams.md': '---\ntopic: "[[Sleep|sleep]]"\n---\n',
    '输出/old.md/Deep.md': '',
  })
  // The older date comes first, although its file was created last. A briefing without front
  // matter counts as not edited.
  expect(await deps.listDigests()).toMatchObject([
    { date: '2023-12-31', meta: { editedByUser: false } },
    { date: '2024-01-06', meta: { editedByUser: true } },
  ])
  // "B.MD" counts, so the case of the extension does not matter. Sorting keeps the test
  // independent of the order in which topics are listed.
  expect((await deps.listResearchTopics()).toSorted()).toEqual(['A', 'B'])
  // Of the link "[[Sleep|sleep]]" the part before the bar is the topic.
  expect(await deps.listTopicSummaries()).toEqual([{ title: 'Dreams', topics: ['Sleep'] }])
  expect([await deps.readTopicIntro(), await deps.readDigest('2024-01-01')]).toEqual([null, null])
})

test('two briefings written at once leave one complete file, and only a date is a valid name', async () => {
  const { deps, wiki } = await open()
  // Lengths this far apart would expose a mixed file, such as "b" followed by the rest of the long
  // text. Either text may win.
  const texts = ['a'.repeat(1_000_000), 'b']
  await Promise.all(texts.map((text) => deps.writeDigest('2024-01-05', text)))
  expect(texts.includes((await deps.readDigest('2024-01-05')) ?? '')).toBe(true)
  // As a path, this name would lead out of the digests folder.
  await expect(deps.writeDigest('../CLAUDE', 'x')).rejects.toThrow('速递日期「../CLAUDE」不是 YYYY-MM-DD。')
  await expect(deps.readDigest('2024-02-30')).rejects.toThrow('2024-02-30')
  // Neither a temporary file nor anything from the refused names is left.
  expect(wiki.files()).toEqual(['digests/2024-01-05.md'])
})

test('what was written into a briefing by hand is in the history before the briefing is replaced', async () => {
  const { deps, wiki } = await open({ 'digests/2024-01-05.md': 'My own words.' })
  await deps.writeDigest('2024-01-05', 'Rewritten.')
  // HEAD holds the text from before the call, so the commit was made first and the new text is so
  // far only in the file.
  expect(wiki.git('show', 'HEAD:digests/2024-01-05.md')).toBe('My own words.')
  expect(await deps.readDigest('2024-01-05')).toBe('Rewritten.')

  // Git refuses to commit while this lock file exists. The write has to fail with it, since going
  // on would replace a text that the history does not hold.
  wiki.write('.git/index.lock', '')
  await expect(deps.writeDigest('2024-01-05', 'Again.')).rejects.toThrow('index.lock')
  expect(await deps.readDigest('2024-01-05')).toBe('Rewritten.')
})
