// Opens pages, sources and tabs. Pages do not navigate on their own: the shell passes these functions to them.

import { useInboxRequestStore } from '../feeds/useInboxRequestStore.ts'
import { booksById } from '../library/book.ts'
import { isBookMissing, notifyBookMissing } from '../library/missingBooks.ts'
import type { ReaderPosition } from '../library/position.ts'
import { notifyNotReady } from '../library/transcription/notices.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { fromTopicRel, type ReaderOrigin, type RouteEntry, type Tab } from '../navigation/routes.ts'
import { isWideLayout } from '../navigation/useLayoutStore.ts'
import { usePeekRequestStore } from '../navigation/usePeekRequestStore.ts'
import { canLeavePage } from '../wiki/leavingPages.ts'
import { isOutputDocRel } from '../wiki/paths.ts'
import { pushRecentEntry, type RecentEntry } from '../wiki/recentEntries.ts'
import { pageTopicRels, topicRelsByBook } from '../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { currentRoute, useNavigationStack } from './navigationStack.ts'

const BRIEFING = /^digests\/(\d{4}-\d{2}-\d{2})\.md$/

let lastOpenBookSeq = 0

export function here(): RouteEntry {
  return currentRoute(useNavigationStack.getState().stack)
}

/** A source that belongs to a topic opens beside the topic on a wide window, and otherwise in the reader. */
export async function openBook(bookId: string, from?: ReaderOrigin, position?: ReaderPosition): Promise<void> {
  const { books, markOpened } = useBookStore.getState()
  const book = booksById(books).get(bookId)
  if (!book) {
    if (isBookMissing(bookId)) notifyBookMissing()
    return
  }
  markOpened(bookId)
  if (book.format === 'transcript' && !book.transcriptReady) {
    notifyNotReady(book, useBookStore.getState())
    return
  }

  const current = here()
  const topic = book.format === 'transcript' || !isWideLayout() ? null : (fromTopicRel(from) ?? topicOfBook(bookId))
  const isTopicShown = topic !== null && isPage(current, topic)
  if (!isTopicShown && !(await canLeavePage())) return

  const go = isTopicShown || current.page === 'reader' ? replace : push
  if (topic === null) {
    go({ page: 'reader', bookId, from, locate: position })
  } else {
    go({ page: 'wiki', rel: topic, openBook: { bookId, position, seq: ++lastOpenBookSeq } })
    record({ kind: 'reader', key: bookId })
  }
}

/** The source takes the place of the feed item's own page. From a list, it opens on top, so that Back leads there. */
export function openSavedBook(bookId: string): void {
  const go = here().page === 'feedItem' ? replace : push
  go({ page: 'reader', bookId })
}

export async function openPage(rel: string): Promise<void> {
  const day = BRIEFING.exec(rel)?.[1]
  if (day) {
    useInboxRequestStore.getState().openDigest(day)
    return
  }

  const topic = topicOfOutput(rel)
  if (topic) {
    // The request comes before the question: if the user stays, the summary opens the next time the topic is shown.
    usePeekRequestStore.getState().open(topic, rel)
    if (!isPage(here(), topic) && (await canLeavePage())) push({ page: 'wiki', rel: topic })
    return
  }

  const current = here()
  const isShown = (current.page === 'wiki' || current.page === 'outputDoc') && current.rel === rel
  if (!isShown && (await canLeavePage())) push({ page: isOutputDocRel(rel) ? 'outputDoc' : 'wiki', rel })
}

export function openOutputDoc(rel: string): void {
  const go = here().page === 'outputDoc' ? replace : push
  go({ page: 'outputDoc', rel })
}

/** Does nothing when the user has left the page: a rename starts when the title's field loses the focus. */
export function showRenamedOutputDoc(rel: string): void {
  const current = here()
  if (current.page === 'outputDoc' && current.rel === rel) openOutputDoc(rel)
}

export async function replaceTab(tab: Tab): Promise<void> {
  if (await canLeavePage()) replace({ page: 'tab', tab })
}

export async function resetToTab(tab: Tab): Promise<void> {
  if (await canLeavePage()) useNavigationStack.getState().reset({ page: 'tab', tab })
}

export async function goBack(): Promise<void> {
  const depth = useNavigationStack.getState().stack.length
  // A second click while the page is being saved must not lead two steps back.
  if ((await canLeavePage()) && useNavigationStack.getState().stack.length === depth)
    useNavigationStack.getState().back()
}

/** Opens the route with only the tab's own page below it, so that going back leads there. */
export async function openFromTab(tab: Tab, route: RouteEntry): Promise<void> {
  const isShown = route.page === 'wiki' && isPage(here(), route.rel)
  if (!isShown && !(await canLeavePage())) return
  useNavigationStack.getState().reset({ page: 'tab', tab })
  push(route)
}

export function openTopic(rel: string): Promise<void> {
  return openFromTab('questions', { page: 'wiki', rel })
}

/** Leads back. A source that was opened from a topic always leads back to that topic. */
export function readerBack(): void {
  const { stack, back } = useNavigationStack.getState()
  const current = here()
  const topic = current.page === 'reader' ? fromTopicRel(current.from) : null
  const below = stack.at(-2)
  if (topic === null || (below && isPage(below, topic))) back()
  else replace({ page: 'wiki', rel: topic })
}

export function push(entry: RouteEntry): void {
  recordRoute(entry)
  useNavigationStack.getState().push(entry)
}

export function replace(entry: RouteEntry): void {
  recordRoute(entry)
  useNavigationStack.getState().replace(entry)
}

function recordRoute(entry: RouteEntry): void {
  if (entry.page === 'reader') record({ kind: 'reader', key: entry.bookId })
  else if (entry.page === 'wiki' || entry.page === 'outputDoc') record({ kind: entry.page, key: entry.rel })
}

function record(entry: RecentEntry): void {
  pushRecentEntry(useWikiStore.getState().root, entry)
}

function isPage(route: RouteEntry, rel: string): boolean {
  return route.page === 'wiki' && route.rel === rel
}

function topicOfBook(bookId: string): string | null {
  return topicRelsByBook(useWikiIndexStore.getState().index).get(bookId)?.[0] ?? null
}

function topicOfOutput(rel: string): string | undefined {
  const { index } = useWikiIndexStore.getState()
  const entry = index.byRel.get(rel)
  return entry?.type === 'output' ? pageTopicRels(entry, index)[0] : undefined
}
