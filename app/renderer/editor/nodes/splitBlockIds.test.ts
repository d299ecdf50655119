/*
 * Presses Enter at a caret in a block with an id, types "New " to show where the caret went, and
 * compares the Markdown. With the caret before the first word, the first half is empty and the id
 * must move on with the words.
 */
import { expect, test } from 'vitest'
import { mountEditor } from '../testing/testEditor.tsx'

test.each([
  ['inside it', 'One two ^abc123', 'two', 'One ^abc123\n\nNew two'],
  ['before it', 'Zero\n\nOne ^abc123', 'One', 'Zero\n\n\n\nNew One ^abc123'],
  ['inside an item', '- One two ^abc123\n- Three', 'two', '- One ^abc123\n- New two\n- Three'],
  ['before an item', '- Zero\n- One ^abc123', 'One', '- Zero\n-\n- New One ^abc123'],
  ['inside a task', '- [ ] One two ^abc123', 'two', '- [ ] One ^abc123\n- [ ] New two'],
  ['inside a heading', '## One two ^abc123', 'two', '## One ^abc123\n\n## New two'],
])('Enter %s leaves the block id with the first half that has words', async (_name, body, before, expected) => {
  const page = await mountEditor(body)
  await page.placeCaret(before)
  await page.press('Enter')
  await page.type('New ')
  expect(page.text()).toBe(expected)
})

// Changing the block's type must carry its attributes over, for a paragraph and for a heading of
// another level.
test.each(['One ^abc123', '### One ^abc123'])(
  '"## " typed before %j makes a heading of it that keeps its id',
  async (body) => {
    const page = await mountEditor(body)
    await page.placeCaret('One')
    await page.type('## ')
    expect(page.text()).toBe('## One ^abc123')
  },
)
