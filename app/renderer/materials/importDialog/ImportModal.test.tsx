/*
 * Drives the import dialog through the DOM and checks the notices it raises, which spies on toast
 * collect as text. Every test begins with a reset library, English texts and a root of its own.
 * importLink takes a link the whole way from the opened dialog to the first notice. The callback
 * it passes as onImported runs before the dialog stops being busy, so a test can use it to act in
 * the middle of an import.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { TooltipProvider } from '../../ui/index.ts'
import { ImportModal } from './ImportModal.tsx'
import * as actions from './importActions.ts'

vi.mock('../../library/import/parsers.ts', () => import('../../library/import/testing/testParsers.ts'))

let root: Root
/**
 * Entries read "kind: text", in the order raised. The spies and the assertions share this one
 * array, so it is emptied in place before each test.
 */
const notices: string[] = []

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  notices.length = 0
  for (const kind of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => notices.push(`${kind}: ${text}`))
  }
  await i18n.changeLanguage('en')
  await resetLibrary()
  useBookStore.setState({ books: [] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function type(link: string): void {
  const field = document.querySelector('input') as HTMLInputElement
  // React keeps track of the value set on the field itself and ignores an input event that brings
  // no change. Calling the prototype's setter goes past that tracking, so that onChange fires.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, link)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * The dialog stays rendered as open whatever onOpenChange is told, so the field can still be read
 * after a successful import.
 */
async function importLink(link: string, onImported: () => void) {
  const onOpenChange = vi.fn()
  await act(async () =>
    root.render(
      <TooltipProvider>
        <ImportModal open onOpenChange={onOpenChange} onImported={onImported} />
      </TooltipProvider>,
    ),
  )
  // The link tab is the last of IMPORT_TABS.
  const tab = [...document.querySelectorAll<HTMLElement>('[role=tab]')].at(-1)
  await act(async () => tab?.click())
  await act(async () => type(link))
  const field = document.querySelector('input') as HTMLInputElement
  await act(async () => field.form?.requestSubmit())
  // An import ends some time after the submit, and its first sign is a notice. The wait stands
  // inside act so that the state changes it brings are applied before the field is read.
  await act(() => vi.waitFor(() => expect(notices).not.toEqual([])))
  return { closed: onOpenChange.mock.calls.length > 0, left: field.value }
}

test('an incomplete address stays in the field and is not imported', async () => {
  expect(await importLink('www.example.com/a', () => {})).toEqual({ closed: false, left: 'www.example.com/a' })
  expect(notices).toEqual(['error: Enter a full web address (starting with http:// or https://)'])
})

test('a new source stays when its topic cannot take it', async () => {
  // The spaces are trimmed for the import. The error is caught apart from the import itself, so
  // the dialog still closes and the field is emptied.
  const outcome = await importLink(' https://example.com/a ', () => {
    throw new Error('no topic')
  })
  expect(notices).toEqual([
    'success: Article imported',
    "error: Imported to Unsorted, but couldn't link it to the current topic. Try again later.",
  ])
  expect(outcome).toEqual({ closed: true, left: '' })
  expect(useBookStore.getState().books).toMatchObject([{ filePath: 'https://example.com/a' }])
})

test('a link typed while another is being imported stays in the field', async () => {
  const next = 'https://example.com/b'
  // When the import of "a" ends, the field holds "b". The two differ, so the field is not cleared.
  const outcome = await importLink('https://example.com/a', () => type(next))
  expect(outcome).toEqual({ closed: true, left: next })
})

test('a full disk is named as the cause, for files and for links', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { connection } = database
  // From here on the database cannot grow.
  await connection.select('PRAGMA max_page_count = 1')
  // SQLite does not lower the limit below the present size, so the database merely stops growing.
  // Half a million characters need new pages, and the write fails.
  const long = 'a'.repeat(500_000)
  await actions.importFiles([{ type: 'file', path: `${long}.note`, file: new File(['A'], 'a.note') }])
  await actions.importLink(`https://example.com/${long}`)
  await connection.select('PRAGMA max_page_count = 1000000')
  expect(notices).toEqual(Array(2).fill(expect.stringContaining('the disk is full')))
})

/** Returns whether the dialog handles the drag or drop itself, instead of leaving it to the field. */
function takes(event: 'dragover' | 'drop', type: string): boolean {
  // A plain Event has no dataTransfer, so one is attached with just the parts that the drop code
  // reads.
  const drag = Object.assign(new Event(event, { bubbles: true, cancelable: true }), {
    dataTransfer: { types: [type], files: [] },
  })
  // dispatchEvent returns false when a handler has called preventDefault.
  return document.querySelector('input')?.dispatchEvent(drag) === false
}

test('dropped files are accepted unless others are being imported, and a dropped link goes into the field', async () => {
  const taken: boolean[] = []
  // Asked while the dialog is busy and has no drop handlers: the first false.
  await importLink('https://example.com/a', () => void taken.push(takes('dragover', 'Files')))
  // Afterwards a link is still left to the field, while files are taken: false, then true.
  await act(async () => void taken.push(takes('drop', 'text/uri-list'), takes('dragover', 'Files')))
  expect(taken).toEqual([false, false, true])
})
