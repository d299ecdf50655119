/*
 * Renders the transcript at three playing times and counts how often each render asks for the
 * spoken block to be scrolled into view. `keepInView` is replaced by a mock, so the calls are
 * counted and nothing scrolls.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { Book } from '../../library/book.ts'
import { keepInView } from './keepInView.ts'
import { TranscriptText } from './TranscriptText.tsx'

vi.mock('./keepInView.ts', () => ({ keepInView: vi.fn() }))

test('the text follows the playing, but not while words in it are selected', () => {
  // Never reports anything, and the idle callback never runs either. The text is drawn all the
  // same, since both blocks fall into part 0, which holds the current block.
  class Observer {
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('IntersectionObserver', Observer)
  vi.stubGlobal('ResizeObserver', Observer)
  vi.stubGlobal('requestIdleCallback', vi.fn())
  vi.stubGlobal('cancelIdleCallback', vi.fn())
  const blocks = ['A lake is deep.', 'Why is it green?'].map((text, index) => ({
    text,
    startMs: index * 1000,
    endMs: index * 1000 + 900,
    segIdxStart: index,
    speakerId: null,
  }))
  const element = document.body.appendChild(document.createElement('div'))
  const root = createRoot(element)
  const playTo = (nowMs: number) => {
    vi.mocked(keepInView).mockClear()
    act(() =>
      root.render(<TranscriptText book={{ id: 'talk' } as Book} blocks={blocks} nowMs={nowMs} onSeek={vi.fn()} />),
    )
    return vi.mocked(keepInView).mock.calls.length
  }
  const follows = [playTo(100)]
  getSelection()?.selectAllChildren(element.querySelector('p[lang]') as Element)
  follows.push(playTo(1100))
  getSelection()?.removeAllRanges()
  // The time has to differ from 1100, because the text is moved only when `nowMs` changes.
  follows.push(playTo(100))
  act(() => root.unmount())
  expect(follows).toEqual([1, 0, 1])
})
