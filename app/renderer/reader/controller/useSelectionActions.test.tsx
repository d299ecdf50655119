/*
 * Runs the hook in a small component, with the real translation store but with mocks for saving,
 * translating and asking the assistant. Reader puts the actions of its latest render into a shared
 * variable, so a test changes the store inside act and then calls whatever that render returned. A
 * save stays pending until finish resolves it, which lets a test select another passage in
 * between. Each test starts with a new promise and an empty list of marks.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Book } from '../../library/book.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import type { SavedExcerpt } from '../../wiki/pages/excerpts.ts'
import { useSelectionActions } from './useSelectionActions.ts'

/**
 * Vitest moves vi.mock above the imports, so what its factories use must be created by vi.hoisted.
 */
const saveExcerpt = vi.hoisted(() => vi.fn())
vi.mock('../../wiki/pages/useSaveExcerpt.ts', () => ({ useSaveExcerpt: () => saveExcerpt }))
const [translateSelection, askAiAbout] = vi.hoisted(() => [vi.fn(), vi.fn()])
vi.mock('../../library/translations.ts', () => ({ translateSelection }))
vi.mock('../../assistant/askAiAbout.ts', () => ({ askAiAbout }))
// The other exports stay real. Without an agent, handleActionBarAsk would be undefined.
vi.mock('../../platform/index.ts', async (original) => ({ ...(await original()), isAgentAvailable: () => true }))

let root: Root
let actions: ReturnType<typeof useSelectionActions>
let marked: string[]
let saving: PromiseWithResolvers<SavedExcerpt | null>
const bubble = () => useTranslationStore.getState().bubble

function Reader() {
  const { bubble } = useTranslationStore()
  const book = { id: 'b1', title: 'Walden' } as Book
  actions = useSelectionActions({ book, bubble, addHighlight: (cfi) => marked.push(cfi) })
  return null
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  marked = []
  saving = Promise.withResolvers()
  // All saves of one test share this promise: once finish has resolved it, a later save completes
  // at once.
  saveExcerpt.mockReset().mockReturnValue(saving.promise)
  root = createRoot(document.createElement('div'))
  act(() => root.render(<Reader />))
})
afterEach(() => act(() => root.unmount()))

const result = { translation: '湖', partOfSpeech: '', explanation: '' }
const select = (selectedText: string, more: object) =>
  act(async () => {
    useTranslationStore.getState().closeBubble()
    // The range is derived from the text, so the marks show which passage was saved.
    useTranslationStore.getState().setBubble({ selectedText, cfiRange: `cfi of ${selectedText}`, ...more })
  })
const finish = () => act(async () => saving.resolve({ rel: 'Walden.md', blockId: 'c1', blockIds: ['c1'] }))

test('two presses save a passage once, and the bar of the next selection stays', async () => {
  await select('lake', { showActionBar: true })
  // The void keeps act from waiting for the save, which cannot end before finish is called.
  await act(async () => void actions.handleActionBarSave())
  // This press uses the actions of the render after closeBubble, which return early because no
  // text is selected.
  await act(async () => void actions.handleActionBarSave())
  await select('pond', { showActionBar: true })
  await finish()
  expect([saveExcerpt.mock.calls.length, marked]).toEqual([1, ['cfi of lake']])
  expect(bubble()).toMatchObject({ selectedText: 'pond', showActionBar: true })
})

test('a translation is marked as saved, but not another that is shown by then', async () => {
  await select('lake', { visible: true, result })
  await act(async () => void actions.handleSaveTranslation())
  await select('pond', { visible: true, result })
  await finish()
  // The save of "lake" still marks its own passage, but isStillShown finds "pond" in the bubble
  // and leaves savedId alone.
  expect([bubble().savedId, marked]).toEqual([null, ['cfi of lake']])

  await act(async () => void actions.handleSaveTranslation())
  expect(bubble().savedId).toBe('c1')
})

test('the translator and the assistant get the paragraphs of a PDF, not its printed lines', async () => {
  act(() => useTranslationStore.setState({ apiKey: 'sk-1' }))
  translateSelection.mockResolvedValue(result)
  // The selected text has a word broken over two lines and stray digits; the paragraphs have
  // neither.
  await select('on sedi-2\nments3', { paragraphs: 'on sediments', contextSentence: 'on sediments' })
  // The mock returns undefined, so ask leaves the bubble open and the translation below still has
  // its selection.
  await act(async () => void actions.handleActionBarAsk?.())
  await act(async () => void actions.handleActionBarTranslate())
  expect([askAiAbout.mock.calls[0]?.[0], translateSelection.mock.calls[0]?.[0]]).toEqual([
    'on sediments',
    'on sediments',
  ])
})
