/*
 * Checks that a page made by `onDemand` draws itself after loading, and without any wait once
 * preloaded.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { onDemand } from './onDemand.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const Greeting = ({ name }: { name: string }) => <p>Hello {name}</p>

test('a page appears when its code is loaded, and at once when the code was preloaded', async () => {
  const Page = onDemand(async () => Greeting)
  const drawn = document.createElement('div')
  await act(async () => createRoot(drawn).render(<Page name="reader" />))
  expect(drawn.textContent).toBe('Hello reader')

  // A second page is needed, as the first has its code by now. Static rendering runs no effects,
  // so only `preload` can have loaded it.
  const Early = onDemand(async () => Greeting)
  await Early.preload()
  expect(renderToStaticMarkup(<Early name="reader" />)).toBe('<p>Hello reader</p>')
})
