/*
 * Draws the panel beside an iframe that stands for the book's page, then drives it with real DOM
 * events. Each test starts from a fresh root and a count of closings at 0.
 */
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TocPanel } from './TocPanel.tsx'

let root: Root
let closed: number

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // A do-nothing observer is enough here, since no test changes the size of an element.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  Element.prototype.scrollTo = () => {} // jsdom has none
  document.body.innerHTML = '<button data-toc-trigger></button><main></main>'
  closed = 0
  root = createRoot(document.querySelector('main') as Element)
  // Each href occurs twice: entries 3 and 1003 both lead to 3.xhtml, so the active address matches
  // two entries.
  const toc = Array.from({ length: 2000 }, (_, index) => ({
    id: `${index}`,
    label: `Section ${index}`,
    href: `${index % 1000}.xhtml`,
    subitems: [],
  }))
  showWith(<TocPanel toc={toc} activeHref="3.xhtml" onSelect={() => {}} onClose={() => closed++} />)
})

/**
 * The iframe keeps its place among the children when the panel is null, so its document lives on
 * after the panel has gone.
 */
function showWith(panel: ReactNode): void {
  act(() =>
    root.render(
      <>
        {panel}
        <iframe title="page" />
      </>,
    ),
  )
}

afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

test('only the entries in sight are drawn, and a single one is marked as current', () => {
  expect(document.querySelectorAll('li').length).toBeLessThan(60)
  const current = [...document.querySelectorAll('[aria-current]')]
  expect(current.map(({ textContent }) => textContent)).toEqual(['Section 3'])
})

test('the arrow keys go from entry to entry', () => {
  const focused = () => document.activeElement?.textContent
  const press = (key: string) =>
    act(() => void document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
  // Each key press goes to whatever has the focus, so the chain breaks if a move fails to focus
  // the next entry. From entry 3, 30 presses lead to 33.
  act(() => document.querySelector<HTMLElement>('[aria-current]')?.focus())
  for (let presses = 0; presses < 30; presses++) press('ArrowDown')
  expect(focused()).toBe('Section 33')
  press('ArrowUp')
  expect(focused()).toBe('Section 32')
})

test('a press on the page closes the contents and does nothing else there', async () => {
  const page = document.querySelector('iframe')?.contentDocument as Document
  const clicked = vi.fn()
  page.addEventListener('click', clicked)
  const click = () => {
    for (const type of ['mousedown', 'mouseup', 'click']) {
      act(() => void page.body.dispatchEvent(new MouseEvent(type, { bubbles: true })))
    }
  }
  click()
  expect([closed, clicked.mock.calls.length]).toEqual([1, 0])

  // With the panel gone and a turn of the timers over, the same click reaches the page: its
  // listener has run once, and the count of closings stays at 1.
  showWith(null)
  await new Promise((resolve) => setTimeout(resolve))
  click()
  expect([closed, clicked.mock.calls.length]).toEqual([1, 1])
})

test('the contents close after a press beside them, but not after one on an entry or on the button that opened them', () => {
  const press = (target: Element | null) =>
    act(() => void target?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })))
  press(document.querySelector('[data-toc-trigger]'))
  press(document.querySelector('li'))
  expect(closed).toBe(0)
  press(document.body)
  expect(closed).toBe(1)
})

test('a heading without a link leads nowhere', () => {
  const onSelect = vi.fn()
  // The empty href makes the entry's click handler return before it calls either onSelect or
  // onClose, so both stay untouched.
  const toc = [{ id: 'part', label: 'Part one', href: '', subitems: [] }]
  showWith(<TocPanel toc={toc} activeHref={null} onSelect={onSelect} onClose={() => closed++} />)
  act(() => document.querySelector<HTMLElement>('li button')?.click())
  expect([onSelect.mock.calls, closed]).toEqual([[], 0])
})
