/*
 * Runs the draft functions on the real store with a fake platform, whose uploads stay open until a
 * test finishes or fails them. This lets a test remove a draft before or after its file is stored.
 * The ids of deleted files are recorded in order, so a missing or doubled deletion shows. The last
 * test reads the text of a generated EPUB directly, without the store.
 */
import { type AgentAttachment, attachmentKind } from '@quillmere/core/agent/attachments.ts'
import { beforeEach, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform } from '../../platform/index.ts'
import { useAgentStore } from '../useAgentStore.ts'
import { addAttachments, removeDraft } from './drafts.ts'
import { extractEpubText } from './extractText.ts'

let uploads: Array<{ finish(): void; fail(error: Error): void }>
let removed: string[]

const add = (...names: string[]) => addAttachments(names.map((name) => ({ name, path: `/in/${name}` })))
const drafts = () => useAgentStore.getState().drafts
const rejects = () => useAgentStore.getState().rejects.map(({ name, reason }) => `${name}: ${reason}`)

beforeEach(async () => {
  // The notices are compared as English text, and one of them names the model set below.
  await i18n.changeLanguage('en')
  uploads = []
  removed = []
  useAgentStore.setState({ drafts: [], rejects: [], model: 'deepseek-v4-pro' })
  setPlatform({
    ...browserPlatform,
    async invoke(command, args) {
      const { id = '', name = '' } = args as Partial<AgentAttachment>
      if (command === 'agent_attach_remove') return removed.push(id) as never
      if (command !== 'agent_attach_add') throw new Error(`no ${command}`)
      // Uploads are listed in the order of their calls, so an index matches the position of the
      // file in `add`.
      await new Promise<void>((finish, fail) => uploads.push({ finish, fail }))
      return { id: name, name, kind: attachmentKind(name), size: 1, path: `/stored/${name}` } as never
    },
  })
})

test('unreadable files, too large ones and a tenth are refused with a notice, which the next files clear', () => {
  add(...'abcdefg'.split('').map((name) => `${name}.txt`))
  // Seven drafts exist already. The picture and the file one byte over the limit take no place, so
  // `8.txt` and `9.txt` fill the nine and `10.txt` is refused.
  addAttachments([
    { name: 'photo.png', path: '/in/photo.png' },
    { name: 'huge', mime: 'text/plain', bytes: new Uint8Array(200 * 2 ** 20 + 1) },
    ...['8.txt', '9.txt', '10.txt'].map((name) => ({ name, path: `/in/${name}` })),
  ])
  expect([drafts().length, ...rejects()]).toEqual([
    9,
    "photo.png: V4 Pro can't see images",
    'huge: Larger than 200MB',
    '10.txt: Up to 9 attachments at a time',
  ])
  // Removal frees a place, so the same file now fits, and adding it replaces the old list of
  // notices with an empty one.
  removeDraft(drafts()[0]?.key ?? '')
  add('10.txt')
  expect([drafts().length, ...rejects()]).toEqual([9])
})

test('an attachment that was removed, refused or unreadable stays gone; its stored file is deleted once', async () => {
  add('early.txt', 'late.txt', 'refused.txt', 'broken.epub', 'kept.txt')
  const [early = '', late = ''] = drafts().map(({ key }) => key)
  removeDraft(early)
  // Removing a draft does not cancel its upload, so all five calls arrive.
  await expect.poll(() => uploads.length).toBe(5)
  uploads[2]?.fail(new Error('disk full'))
  // Finishing the upload that has already failed has no effect, as a promise settles only once.
  for (const { finish } of uploads) finish()
  await expect.poll(rejects).toEqual(['refused.txt: disk full', 'broken.epub: No readable text (it may be a scan)'])
  removeDraft(late)
  expect(drafts()).toMatchObject([{ name: 'kept.txt', status: 'done', att: { path: '/stored/kept.txt' } }])
  // Each file is deleted by another route: `early.txt` when its upload ends without a draft,
  // `broken.epub` on its rejection, `late.txt` by the removal itself. `refused.txt` is absent
  // because it was never stored.
  expect(removed).toEqual(['early.txt', 'broken.epub', 'late.txt'])
})

test("an attached EPUB's text holds its sections in reading order, without the empty ones", async () => {
  // The path is no literal, which would add Node's types to those of the interface.
  const booksModule = '../../../../tools/books.ts'
  const { epub } = await import(booksModule)
  // The blank second page must leave no trace, so a single separator stands between the first and
  // the third.
  const file = new File([epub({ pages: ['<h1>One</h1><p>a &lt; b</p>', '<p> </p>', '<p>二</p>'] })], 'a.epub')
  expect(await extractEpubText({ type: 'file', path: file.name, file })).toBe('One\n\na < b\n\n---\n\n二')
})
