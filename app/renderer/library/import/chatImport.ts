// Imports the links and files that the user names to the assistant. The assistant waits for a few seconds: an import
// that takes longer goes on in the background, and a notice tells the user how it ended.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import type { ImportInput, ImportResult } from '@quillmere/core/tools/records.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { isDesktop } from '../../platform/index.ts'
import type { Book } from '../book.ts'
import { getAllTopics } from '../topicGroups.ts'
import { useBookStore } from '../useBookStore.ts'
import { isImportablePath } from './importBook.ts'
import { classifyImportError, importErrorCode } from './importErrors.ts'
import { isWebAddress } from './source.ts'
import { fileStem } from './title.ts'

/** The time for the whole call, however much it imports. */
export const IMPORT_TOOL_TIMEOUT_MS = 8000
const DAY_MS = 86_400_000

/**
 * `importBooks` is taken from the store once, when this module loads, while `findBookByPath` asks
 * for the current state on each call and so also finds books that were added since.
 */
export const productionChatImportDeps = {
  importBooks: useBookStore.getState().importBooks,
  findBookByPath: (path: string): Book | undefined =>
    useBookStore.getState().books.find(({ filePath }) => filePath === path),
  // A list of topics that can't be read counts as empty: the name is then null, and the duplicate
  // is still reported as one.
  async topicNameOf(topicId: string | null): Promise<string | null> {
    const topics = topicId ? await getAllTopics().catch(() => []) : []
    return topics.find(({ id }) => id === topicId)?.name ?? null
  },
  // Only a failure shows as an error. A duplicate goes out as a success, since the book is in the
  // library.
  notify(text: string, status: ImportResult['status']): void {
    if (status === 'failed') toast.error(text)
    else toast.success(text)
  },
  isDesktop,
  now: () => Date.now(),
}

type Deps = typeof productionChatImportDeps

/** Never rejects. Returns one result for each input, in the order of the inputs. */
export async function importToBookshelf(
  inputs: readonly ImportInput[],
  options: { deps?: Partial<Deps>; timeoutMs?: number } = {},
): Promise<ImportResult[]> {
  const deps = { ...productionChatImportDeps, ...options.deps }
  // Imports of one call run one after another. The queue outlives the loop below, so those still
  // waiting when the time is up run later in the same order.
  const inTurn = serialQueue()
  // One promise serves all inputs: once it has resolved, each later race ends at once unless its
  // input was refused.
  const budget = Promise.withResolvers<'spent'>()
  const timer = setTimeout(() => budget.resolve('spent'), options.timeoutMs ?? IMPORT_TOOL_TIMEOUT_MS)
  const results: ImportResult[] = []
  for (const input of inputs) {
    // A refused input takes no place in the queue. Its result is a plain value and stands first in
    // the race, so it wins even when the budget is already spent: a bad address late in the list
    // still gets its own error instead of “background”.
    const refusal = refuse(input, deps)
    const importing = refusal ?? inTurn(() => importOne(input, deps))
    const result = await Promise.race([importing, budget.promise])
    if (result !== 'spent') {
      results.push(result)
      continue
    }
    // Nothing is cancelled here: the import keeps running or keeps its place in the queue, and its
    // result goes to a notice instead of to the caller.
    results.push({ ...baseOf(input), status: 'background' })
    Promise.resolve(importing)
      .then((done) => deps.notify(backgroundDoneText(done), done.status))
      .catch((error) => console.error('[chatImport] background import failed:', error))
  }
  clearTimeout(timer)
  return results
}

/**
 * Holds the imports whose end is already promised to the user in a notice. The promise itself is
 * the key, so callers must pass the same one each time, and an entry doesn't keep a finished
 * import in memory.
 */
const toldLater = new WeakSet<Promise<unknown>>()

/**
 * Waits for an import that began elsewhere. Returns null when it takes longer than the assistant waits; then one notice
 * tells how the import ended, however often this function was called for it.
 */
export async function finishOrNotify<Saved extends { created: boolean }>(
  importing: Promise<Saved>,
  title: string,
): Promise<Saved | null> {
  const waiting = Promise.withResolvers<null>()
  const timer = setTimeout(() => waiting.resolve(null), IMPORT_TOOL_TIMEOUT_MS)
  // An import that fails within the wait rejects here, so the caller gets the error and no notice
  // is sent. Only a failure after the wait becomes a notice.
  const saved = await Promise.race([importing, waiting.promise]).finally(() => clearTimeout(timer))
  if (saved) return saved
  if (toldLater.has(importing)) return null
  toldLater.add(importing)
  function tell(status: ImportResult['status'], reason = ''): void {
    productionChatImportDeps.notify(backgroundDoneText({ source: '', title, status, reason }), status)
  }
  importing.then(
    ({ created }) => tell(created ? 'imported' : 'duplicate'),
    (error) => tell('failed', classifyImportError(messageOf(error), i18n.t('import:chat.importError'))),
  )
  return null
}

/**
 * Returns null for an input that may be imported. The order of the checks decides which reason the
 * user reads: “a.org/new” given as a link stops at BAD_URL and never reaches the check of the
 * format.
 */
function refuse(input: ImportInput, deps: Deps): ImportResult | null {
  const value = input.value.trim()
  const failed = (errorCode: string, reason: string) => ({
    ...baseOf(input),
    status: 'failed' as const,
    errorCode,
    reason,
  })
  if (!deps.isDesktop()) return failed('DESKTOP_ONLY', i18n.t('import:chat.desktopOnly'))
  if (!value) return failed('EMPTY_SOURCE', i18n.t('import:chat.emptySource'))
  if (input.kind === 'url' && !isWebAddress(value)) return failed('BAD_URL', i18n.t('import:chat.badUrl'))
  return isImportablePath(value) ? null : failed('UNSUPPORTED_FORMAT', i18n.t('import:chat.unsupportedFormat'))
}

/**
 * Turns failures of the library into results instead of rejecting, whether it throws or answers
 * with an error.
 */
async function importOne(input: ImportInput, deps: Deps): Promise<ImportResult> {
  const base = baseOf(input)
  const path = input.value.trim()
  const failed = (message: string, fallback: string): ImportResult => ({
    ...base,
    status: 'failed',
    errorCode: importErrorCode(message),
    reason: classifyImportError(message, fallback),
  })
  try {
    const [result] = await deps.importBooks([{ type: 'path', path }])
    if (!result) return failed('', i18n.t('import:chat.noResult'))
    // This stands before the check for a book, because a duplicate may come without one and would
    // otherwise count as a parse failure. The title of the book found replaces the one from
    // `base`; if none is found, the title from `base` stays.
    if (result.error === 'DUPLICATE') return { ...base, ...(await describeDuplicate(path, deps)), status: 'duplicate' }
    if (!result.book) return failed(result.errorMessage, i18n.t('import:chat.parseFailed'))
    const { id: bookId, title, format } = result.book
    if (format === 'transcript') return { ...base, status: 'transcribing', title, bookId, format }
    return { ...base, status: 'imported', title, bookId, format, topicName: null }
  } catch (error) {
    return failed(String(error), i18n.t('import:chat.importError'))
  }
}

async function describeDuplicate(path: string, deps: Deps): Promise<Partial<ImportResult>> {
  const book = deps.findBookByPath(path)
  if (!book) return { topicName: null }
  return {
    title: book.title,
    bookId: book.id,
    format: book.format,
    topicName: await deps.topicNameOf(book.topicId),
    importedAgo: importedAgoText(book.createdAt, deps.now()),
  }
}

function baseOf({ value, kind, name }: ImportInput): { source: string; title: string } {
  const path = value.trim()
  const ownName = kind === 'url' ? URL.parse(path)?.host || path : fileStem(path)
  return { source: value, title: name?.trim() || ownName }
}

/**
 * Counts full spans of 24 hours, not dates: 23 hours give 0 and read as today, even across
 * midnight, and 47 hours give 1, yesterday. A creation time after `now` gives a negative number
 * and also reads as today.
 */
export function importedAgoText(created: number, now: number): string {
  const days = Math.floor((now - created) / DAY_MS)
  if (days <= 0) return i18n.t('import:chat.importedToday')
  return days === 1 ? i18n.t('import:chat.importedYesterday') : i18n.t('import:chat.importedDaysAgo', { count: days })
}

/**
 * The status picks the text, except that “background” uses the key `default`. An empty or absent
 * reason is replaced, so a failure notice has something to show.
 */
export function backgroundDoneText({ status, title, reason }: ImportResult): string {
  const key = status === 'background' ? 'default' : status
  return i18n.t(`import:chat.done.${key}`, { title, reason: reason || i18n.t('import:chat.unknownReason') })
}
