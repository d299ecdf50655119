/*
 * Renders the real `Toaster` into the document, shows a notice with an action and clicks its
 * button twice, expecting the handler to run once.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { Toaster } from './Toaster.tsx'

test('a second press on Undo, while the notice fades, does not undo again', async () => {
  // Tells React that `act` is in use here; otherwise it warns about it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const undo = vi.fn()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(<Toaster />))
  await act(async () => toast('Deleted', { action: { label: 'Undo', onClick: undo } }))
  const button = await vi.waitUntil(() => document.querySelector<HTMLElement>('[data-action]'))
  // Each press has its own `act`, so the first one's updates are rendered before the second
  // arrives.
  for (const _press of [1, 2]) await act(async () => button.click())
  expect(undo).toHaveBeenCalledOnce()
  await vi.waitUntil(() => !button.isConnected) // the notice fades with timers, which need the window
  await act(async () => root.unmount())
})
