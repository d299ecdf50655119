/*
 * Mounts `usePageDocument` in a strict-mode React root over a test wiki and checks how the page's
 * review behaves together with its saves. A test stores a snapshot beside a differing file, opens
 * the view, then acts through `result.current`, which holds the document of the latest render.
 * Outcomes are read from three places: the file, the stored snapshot, and `shown`, the sequence of
 * pending words that the view went through. `wiki` and `redraw` are shared by the helpers, so a
 * page has to be opened before `act` is used.
 */
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { toast } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { markUserEdited, readReviewState, rewritePageState } from '../../wiki/review/pageState.ts'
import { resetWiki, type TestWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { type PageDocument, usePageDocument } from './usePageDocument.ts'

const REL = 'concepts/Lake.md'
/**
 * Gives each word its own paragraph, so that each differing word is a change by itself: `page('a
 * B')` is `a\n\nB\n`.
 */
const page = (words: string) => `${words.split(' ').join('\n\n')}\n`

let wiki: TestWiki
let redraw: () => void

const waitFor = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 10 })

/** Returns once the view has been drawn again. */
async function act(action: () => unknown): Promise<void> {
  // `flushSync` hands back what the action returns, so a promise from it is awaited here before
  // the view is drawn. The new render matters because the review's callbacks close over the
  // content and snapshot of the render they came from.
  await flushSync(action)
  redraw()
}

function View({ onRender }: { onRender(document: PageDocument): void }) {
  onRender(usePageDocument(REL, { alwaysReview: true }))
  return null
}

async function openChanged(snapshot: string, text: string) {
  wiki = await resetWiki({ [REL]: text })
  // The snapshot is stored before the view opens, so the words in which `text` differs from it
  // come up as pending.
  await markUserEdited(wiki.root, REL, snapshot)
  return open()
}

async function open() {
  // What the view has shown, one entry for each render that differs from the one before.
  const shown: string[] = []
  const result = { current: {} as PageDocument }
  function onRender(document: PageDocument): void {
    result.current = document
    const pending = result.current.review.changes.map(({ newText }) => newText).join(' ')
    // Strict mode renders twice, and equal neighbours are dropped. A wrong state that lasts for a
    // single render still leaves an entry.
    if (shown.at(-1) !== pending) shown.push(pending)
  }
  const root = createRoot(document.createElement('div'))
  const unmount = () => root.unmount()
  onTestFinished(unmount)
  redraw = () =>
    flushSync(() =>
      root.render(
        <StrictMode>
          <View onRender={onRender} />
        </StrictMode>,
      ),
    )
  redraw()
  // The state is null until the snapshot has been read, so no test acts on a review that is still
  // loading.
  await waitFor(() => expect(result.current.review.state).not.toBeNull())
  const idOf = (text: string) => result.current.review.changes.find(({ newText }) => newText === text)?.id ?? ''
  return { result, unmount, shown, idOf }
}

const storedSnapshot = async () => (await readReviewState(wiki.root, REL))?.reviewSnapshot

test('undoing one change writes and commits the page, keeping one does not, and the rest stays pending', async () => {
  const { result, idOf, unmount } = await openChanged(page('A B C'), page('a b c'))
  await act(() => result.current.review.revert(idOf('b')))
  expect([wiki.read(REL), result.current.content, wiki.commits()[0]]).toEqual([
    page('a B c'),
    page('a B c'),
    `wiki: 更新 ${REL}`,
  ])
  await act(() => result.current.review.accept(idOf('a')))
  expect([wiki.read(REL), await storedSnapshot()]).toEqual([page('a B c'), page('a B C')])

  // Unmounting drops the snapshots that the hook remembers, so the second view has to find `c`
  // pending from what was stored.
  unmount()
  const again = await open()
  expect(again.shown.at(-1)).toBe('c')
  await act(() => again.result.current.review.acceptAll())
  expect([again.result.current.review.state, await storedSnapshot()]).toEqual(['clean', page('a B c')])
  expect(useWikiIndexStore.getState().reviewStates.get(REL)).not.toBe('dirty')
})

test('rejecting all never overwrites what another program has written since', async () => {
  const error = vi.spyOn(toast, 'error')
  const { result, shown } = await openChanged(page('A B'), page('a B'))
  // The view still holds `a B`, so undoing all works out `A B` from an outdated text. The write
  // has to fail, with one notice and `busy` released. Afterwards both `a` and `newer` are pending
  // against the snapshot `A B`.
  wiki.write(REL, page('a B newer'))
  await act(() => result.current.review.revertAll())
  expect([wiki.read(REL), error.mock.calls.length, result.current.review.busy]).toEqual([page('a B newer'), 1, false])
  await waitFor(() => expect(shown.at(-1)).toBe('a newer'))
})

test('a save never shows the typed words as a change, nor hides the pending one, not even for a moment', async () => {
  const { result, shown } = await openChanged(page('A B'), page('a B'))
  for (const typed of ['one', 'two']) {
    await act(() => result.current.setDraft(page(`a B ${typed}`)))
    void result.current.flush()
    await waitFor(() => expect(result.current.content).toContain(typed))
  }
  // The typed word goes into the snapshot as well as the file: `a B two` is stored beside `A B
  // two`, which leaves only `a` pending. The exact list proves that no render in between showed
  // anything else.
  expect([shown, await storedSnapshot()]).toEqual([['', 'a'], page('A B two')])
})

test('a change that is kept while a save is under way stays kept, and the typed words stay out of the review', async () => {
  const { result, shown } = await openChanged(page('A B C'), page('a B c'))
  const gate = Promise.withResolvers<void>()
  // Holds the file write until the gate opens, so that the snapshot is accepted while the save is
  // still under way.
  wiki.before('wiki_write_file', () => gate.promise)
  await act(() => result.current.setDraft(page('a typed c')))
  await act(async () => {
    // The accepted snapshot was worked out against `a B c`, before the typed text was saved. The
    // result has to join both: `a` stays accepted, `typed` replaces `B`, and `c` remains pending
    // against `C`.
    const both = [result.current.flush(), result.current.review.acceptSnapshot(page('a B C'))]
    gate.resolve()
    await Promise.all(both)
  })
  expect([shown.at(-1), await storedSnapshot()]).toEqual(['c', page('a typed C')])
})

test('typing in a changed block accepts its change, and taking that back after the save makes it the user’s own', async () => {
  const { result, shown } = await openChanged(page('A B C'), page('a b C'))
  // Saving `mine` over the pending `b` turns the snapshot into `A mine C`. Typing `b` again then
  // counts as the user's word and gives `A b C`, so `b` does not return as a change.
  for (const words of ['a mine C', 'a b C']) {
    await act(() => result.current.setDraft(page(words)))
    await act(() => result.current.flush())
    await waitFor(() => expect(shown.at(-1)).toBe('a'))
  }
  expect(await storedSnapshot()).toBe(page('A b C'))
})

test('a link that a rename rewrote is not taken for a change', async () => {
  const [before, after] = [page('a [[Old]]'), page('a [[New]]')]
  const { result, shown } = await openChanged(page('A [[Old]]'), before)
  wiki.write(REL, after)
  await rewritePageState(wiki.root, REL, { before, after }, (text) => text.replace('Old', 'New'))
  await act(() => useWikiStore.getState().noteExternalWrite(REL))
  await waitFor(() => expect(result.current.review.snapshot).toBe(page('A [[New]]')))
  // Compared as a set because the view shows no changes while it reads the snapshot for the new
  // text, so an empty entry may occur more than once.
  expect(new Set(shown)).toEqual(new Set(['', 'a']))
})
