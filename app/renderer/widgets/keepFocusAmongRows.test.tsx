import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { keepFocusAmongRows } from './keepFocusAmongRows.ts'
import { RowsInSight } from './RowsInSight.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Row 40 lies in the second stretch of 30, which stays empty until an observer reports it near.
 * The first stretch has no observer.
 */
const ROWS = Array.from({ length: 60 }, (_, at) => `Row ${at}`)
const reports: Array<(entries: Array<{ isIntersecting: boolean }>) => void> = []
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(report: (typeof reports)[number]) {
      reports.push(report)
    }
    observe() {}
    disconnect() {}
  },
)

const focused = () => document.activeElement?.textContent
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)
/**
 * The timeout runs after the callbacks of the frame, so the focus has moved by then.
 */
const nextFrame = () => act(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))

/** Draws the list, with its second half in sight or scrolled away. */
async function scroll(isIntersecting: boolean): Promise<void> {
  await act(async () => {
    for (const report of reports) report([{ isIntersecting }])
  })
  await nextFrame()
}

/**
 * One function serves all renders. React would detach and attach an inline `ref` at each render,
 * and the noted row would be forgotten.
 */
const keepFocus = (area: HTMLElement | null) =>
  keepFocusAmongRows(
    area,
    ({ textContent }) => button(`${textContent} renamed`)?.closest('[role=listitem]') ?? undefined,
  )

async function showList() {
  const root = createRoot(document.body.appendChild(document.createElement('main')))
  const show = (rows: readonly string[]) =>
    act(async () =>
      root.render(
        <section ref={keepFocus}>
          <RowsInSight label="Rows" rows={rows} rowHeight={20}>
            {(row) => (
              // biome-ignore lint/a11y/useSemanticElements: see `RowsInSight`
              <div key={row} role="listitem">
                <button type="button">{row}</button>
              </div>
            )}
          </RowsInSight>
        </section>,
      ),
    )
  await show(ROWS)
  await scroll(true)
  return show
}

afterEach(() => {
  document.body.replaceChildren()
  reports.length = 0
})

test('the focus moves on from a deleted row, but not when the user has pressed elsewhere before', async () => {
  const show = await showList()
  button('Row 40')?.focus()
  await show(ROWS.toSpliced(40, 1))
  await nextFrame()
  expect(focused()).toBe('Row 41')

  // The press makes the area forget the noted row. `blur` alone would not, and the focus would
  // then go to Row 42.
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  button('Row 41')?.blur()
  await show(ROWS.toSpliced(40, 2))
  await nextFrame()
  expect(document.activeElement).toBe(document.body)
})

test('a renamed row keeps the focus, wherever its new name has put it', async () => {
  const show = await showList()
  button('Row 40')?.focus()
  // The row's key is its text, so the rename removes the old element and draws another at the end.
  // By place alone, Row 41 would get the focus.
  await show([...ROWS.toSpliced(40, 1), 'Row 40 renamed'])
  await nextFrame()
  expect(focused()).toBe('Row 40 renamed')
})

test('scrolling away from the row with the focus leaves the focus there', async () => {
  await showList()
  button('Row 40')?.focus()
  await scroll(false)
  expect(focused()).toBe('Row 40')
})
