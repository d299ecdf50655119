/*
 * Runs page changes against a test wiki, and uses `wiki.before` to slip in another program's
 * write, a deletion or a delay just before a command. The tests then compare the files and commits
 * that are left, to show that no text is lost or brought back.
 */
import { expect, test } from 'vitest'
import { changeOrCreatePage, changePage, inPageQueue } from './changePage.ts'
import { resetWiki } from './testing/testWiki.ts'
import { isStaleWrite } from './wikiService.ts'

const REL = 'concepts/Light.md'

test('changes of one page that begin together all land, in their order, also behind one that fails', async () => {
  const wiki = await resetWiki({ [REL]: '' })
  const append = (word: string) => changePage(wiki.root, REL, (text) => text + word, { commit: false })
  // If the changes did not wait for each other, several would start from the same empty text and
  // overwrite one another's word. The rejected task in between must not block the queue.
  await Promise.allSettled([append('a'), inPageQueue(wiki.root, REL, () => Promise.reject()), append('b'), append('c')])
  expect([wiki.read(REL), wiki.commits()]).toEqual(['abc', []])
})

test('the text that another program writes between the read and the write is kept', async () => {
  const wiki = await resetWiki({ [REL]: 'old\n' })
  // The hook removes itself first, so only the first attempt to write meets a foreign change.
  const stop = wiki.before('wiki_write_file', () => {
    stop()
    wiki.write(REL, 'theirs\n')
  })
  const recorded: unknown[] = []
  const change = await changePage(wiki.root, REL, (text) => `${text}ours\n`, { onWritten: (it) => recorded.push(it) })
  // `before` is the other program's text rather than "old": the change was applied again to what
  // the file held by then.
  expect(change).toEqual({ before: 'theirs\n', after: 'theirs\nours\n' })
  expect([wiki.read(REL), recorded, wiki.commits()]).toEqual([change.after, [change], [`wiki: 更新 ${REL}`]])
})

test('a page that another program writes without a pause is not changed, and the user hears of it', async () => {
  const wiki = await resetWiki({ [REL]: '' })
  // This hook stays and adds an x ahead of each write, so the five x's at the end stand for five
  // attempts.
  wiki.before('wiki_write_file', () => wiki.write(REL, `${wiki.read(REL)}x`))
  const error = await changePage(wiki.root, REL, () => 'ours').catch((error) => error)
  expect([isStaleWrite(error), error.message.startsWith(REL), wiki.read(REL)]).toEqual([true, true, 'xxxxx'])
})

test('a page that was deleted meanwhile does not come back, and an unchanged one is not written', async () => {
  const wiki = await resetWiki({ [REL]: 'old' })
  wiki.before('wiki_write_file', () => wiki.remove(REL))
  // Any write would set off the hook and delete the page. That the file is still there shows that
  // none was tried.
  await changePage(wiki.root, REL, (text) => text)
  expect(wiki.files()).toEqual([REL])
  await expect(changePage(wiki.root, REL, () => 'new')).rejects.toThrow(REL)
  expect(wiki.files()).toEqual([])
})

test('a file that is made on first use keeps what another program put there, and must be readable', async () => {
  // These bytes are not valid UTF-8: 0xe9 opens a sequence of three bytes, and 0x21 cannot
  // continue it.
  const wiki = await resetWiki({ 'latin.md': Uint8Array.of(0xe9, 0x21) })
  const append = (rel: string) => changeOrCreatePage(wiki.root, rel, (text) => `${text ?? 'new '}ours`)
  // Handing back the missing text unchanged creates no file.
  await changeOrCreatePage(wiki.root, 'unwanted.md', (text) => text)
  await append('first.md')
  wiki.before('wiki_create_file', () => wiki.write('second.md', 'theirs '))
  await append('second.md')
  await expect(append('latin.md')).rejects.toThrow('latin.md')
  expect([wiki.files(), wiki.read('first.md'), wiki.read('second.md')]).toEqual([
    ['first.md', 'latin.md', 'second.md'],
    'new ours',
    'theirs ours',
  ])
})

test("a slow commit does not hold up the page's next write", async () => {
  const wiki = await resetWiki({ [REL]: '' })
  const git = Promise.withResolvers<void>()
  wiki.before('wiki_commit', () => git.promise)
  const committed = changePage(wiki.root, REL, (text) => `${text}a`)
  // The commit is still held here. If it kept the page's queue busy, this line would wait forever,
  // since `git.resolve` comes after it.
  await changePage(wiki.root, REL, (text) => `${text}b`, { commit: false })
  git.resolve()
  await committed
  // The commit holds both letters, although the second change asked for none: it records the page
  // as it stands when the commit runs.
  expect(wiki.git('show', `HEAD:${REL}`)).toBe('ab')
})
