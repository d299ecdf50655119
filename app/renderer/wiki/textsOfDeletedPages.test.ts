import { type Action, toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { keepText } from './keptTexts.ts'
import { resetWiki } from './testing/testWiki.ts'
import { offerTextsOfDeletedPages } from './textsOfDeletedPages.ts'

test('the unsaved text of a page that is gone is offered at each start until the user takes or discards it', async () => {
  const [present, taken, discarded] = ['输出/Present.md', '输出/Taken.md', '输出/Discarded.md']
  const wiki = await resetWiki({ [present]: 'Old.' })
  for (const rel of [present, taken, discarded]) await keepText({ root: wiki.root, rel, text: 'Typed.', base: 'Old.' })
  const notice = vi.spyOn(toast, 'warning')
  async function offered() {
    notice.mockClear()
    await offerTextsOfDeletedPages()
    return notice.mock.calls.map(([title, options]) => ({ title, ...(options as { action: Action; cancel: Action }) }))
  }
  expect((await offered()).map(({ title }) => title)).toEqual(['Taken', 'Discarded'])
  const [first, second] = await offered()
  await first?.action.onClick(null as never)
  await second?.cancel.onClick(null as never)
  expect([await offered(), wiki.files(), wiki.read(taken)]).toEqual([[], [present, taken], 'Typed.'])
})
