// @vitest-environment jsdom

import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { resetTools } from '../../tools/testing/testTools.ts'
import { ToolStep } from './steps.tsx'

test('a step names sources and articles by their titles, however the model named them', async () => {
  await resetTools({
    books: [{ id: '3f9a1c00-aaaa', title: 'Walden' }],
    feeds: [{ id: 'Coast' }],
    items: [{ id: 'c0ffee00-aaaa', title: 'Cranes &amp; ice', status: 'ignored' }],
  })
  // The first two items are shortened ids, one with a prefix and one in capitals, and must resolve
  // to titles. The other two match nothing and stay as they are.
  const args = { action: 'move', topic: 'Lakes', items: ['b_3f9a1c', 'C0FFEE00', 'deadbeef', 'Tides'] }
  const box = document.createElement('div')
  createRoot(box).render(<ToolStep block={{ kind: 'tool', id: '1', tool: 'manage_topics', args, status: 'ok' }} />)
  // Polls, because `render` does not draw synchronously here. The entity in the stored title must
  // appear as a plain "&".
  await expect
    .poll(() => box.textContent)
    .toBe('put 4 items into a Topic · Walden, Cranes & ice, deadbeef, Tides → Lakes')
})
