/*
 * Runs the page document hook in real React roots against a test wiki, and checks what reaches the
 * file, the view, the index and the review state. A test first fills the wiki, then mounts a small
 * component that hands the hook's latest result out through a plain object. From there it types,
 * switches pages, writes files behind the hook's back, or holds and fails file commands at a
 * chosen moment, before it compares the outcome. The wiki and the list of mounted roots are shared
 * by the helpers, so the wiki has to be reset before a view is opened.
 */
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, expect, test, vi } from 'vitest'
import { readSetting } from '../../db/settings.ts'
import { appToolDeps } from '../../tools/deps/appToolDeps.ts'
import { inPageQueue } from '../../wiki/changePage.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { canClosePages } from '../../wiki/leavingPages.ts'
import { withPagesHeld } from '../../wiki/pageWriteHolds.ts'
import { renameOutput } from '../../wiki/rename/renamePage.ts'
import { markUserEdited, readReviewState } from '../../wiki/review/pageState.ts'
import { resetWiki, type TestWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { type PageDocument, type PageDocumentOptions, usePageDocument } from './usePageDocument.ts'

const REL = '输出/Lakes.md'
const OTHER = '输出/Rivers.md'
/**
 * A topic goes by its markdown path in views, queues and moves, even when only the native file
 * exists. Direct access to that file needs the second path.
 */
const TOPIC = 'questions/Why.md'
const TOPIC_FILE = 'questions/Why.tiptap.json'

/**
 * The helpers read this when they are called, so it must be assigned before they are used.
 */
let wiki: TestWiki

const roots: Root[] = []

afterEach(() => {
  // Taking the roots out of the list keeps a later test from unmounting them again. A root that
  // its test has unmounted already is harmless here, since React ignores a second unmount.
  for (const root of roots.splice(0)) root.unmount()
  vi.restoreAllMocks()
})

const waitFor = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 10 })

/** Returns once the views have been drawn again. */
async function act<T>(action: () => T): Promise<Awaited<T>> {
  // flushSync covers only the updates made before the action's first await. The empty call after
  // it is for those that came in while the action was awaited.
  const result = await flushSync(action)
  flushSync(() => {})
  return result
}

function View({ shown, into }: { shown: string; into: { page: PageDocument; options?: PageDocumentOptions } }) {
  // Written on every render, so `view.page` is the result of the last drawing. Tests must read it
  // anew after a change instead of keeping an older one, unless they mean to compare the two.
  into.page = usePageDocument(shown, into.options)
  return null
}

function mount(rel: string, options: PageDocumentOptions = {}) {
  const root = createRoot(document.createElement('div'))
  roots.push(root)
  const view = {
    page: {} as PageDocument,
    options,
    // Another path goes to the same mounted component. The hook therefore sees its page change,
    // which is a different case from unmounting and opening a new view.
    rerender: (shown: string): void =>
      flushSync(() =>
        root.render(
          <StrictMode>
            <View shown={shown} into={view} />
          </StrictMode>,
        ),
      ),
    unmount: () => root.unmount(),
    type: (body: string): void => flushSync(() => view.page.setDraft(body)),
    setModuleState: (body: string): void => flushSync(() => view.page.setDraft(body, { isModuleState: true })),
    flush: (): Promise<boolean> => act(() => view.page.flush()),
  }
  // The first drawing has to wait until `view` is assigned, because the component writes into it.
  // It is synchronous, so `page` is filled when this returns.
  view.rerender(rel)
  return view
}

async function open(rel = REL) {
  const view = mount(rel)
  await waitFor(() => expect(view.page.loading).toBe(false))
  return view
}

async function openText(text: string) {
  wiki = await resetWiki({ [REL]: text, [OTHER]: 'Rivers.\n' })
  return open()
}

/**
 * An empty job in the page's queue gets its turn after the jobs already waiting there, so awaiting
 * it waits for them too.
 */
const settle = (rel = REL) => act(() => inPageQueue(wiki.root, rel, () => {}))
const note = (rel = REL) => act(() => useWikiStore.getState().noteExternalWrite(rel))
const isDirty = () => useWikiStore.getState().dirty
/**
 * Counts writes to existing files only: a rename creates its new file with another command.
 */
const writes = () => wiki.calls.filter(({ command }) => command === 'wiki_write_file')
const keptTexts = async () => (await readSetting('wiki_kept_texts')) ?? ''

/** Holds the command back until the returned function is called. */
function delay(command: 'wiki_read_file' | 'wiki_write_file'): () => void {
  // Calls made after the release await a promise that is already resolved, so the gate need not be
  // removed.
  const gate = Promise.withResolvers<void>()
  wiki.before(command, () => gate.promise)
  return gate.resolve
}

function failWrites(): () => void {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return wiki.fail('wiki_write_file')
}

// The white space at the end comes from the file, not from the typing: in the first row the typed
// newline does not add a fourth to the three that were there. In the last row a blank line goes
// before the body, so that its dashes are not read as a header.
test.each([
  ['a header', '---\ntopic: A # mine\n---\nOld.\n\n\n', 'New.\n', '---\ntopic: A # mine\n---\nNew.\n\n\n'],
  ['a mark and CRLF', '\uFEFF---\r\na: 1\r\n---\r\nOld.\r\n', 'New.', '\uFEFF---\r\na: 1\r\n---\r\nNew.\r\n'],
  ['a header that ends the file', '---\na: 1\n---', 'New.', '---\na: 1\n---\nNew.'],
  ['a body that looks like a header', 'Old.\n', '---\n\nNew.\n\n---', '\n---\n\nNew.\n\n---\n'],
])('an edit changes only the body, which is read back as it was typed: %s', async (_name, text, typed, saved) => {
  const view = await openText(text)
  // Flushing an untouched page succeeds without writing.
  expect([await view.flush(), writes()]).toEqual([true, []])
  view.type(typed)
  // There is no flush before this: leaving must save the text by itself, and the view opened next
  // must not read the file before that is done.
  view.unmount()
  expect((await open()).page.draft.trim()).toBe(typed.trim())
  expect(wiki.read(REL)).toBe(saved)
})

test('an edit goes to the page in which it was typed, and a new view waits for it', async () => {
  const view = await openText('Old.\n')
  // The save is still held when the view has gone to the other page and come back, so the old file
  // is all there is on disk at that moment.
  const letWrite = delay('wiki_write_file')
  view.type('New.')
  view.rerender(OTHER)
  await waitFor(() => expect(view.page.draft).toBe('Rivers.'))
  view.rerender(REL)
  letWrite()
  await waitFor(() => expect(view.page.draft).toBe('New.'))
  expect(wiki.read(OTHER)).toBe('Rivers.\n')
})

test('a page that merges rewrites keeps the words typed during two of them, and its mark of an edited page', async () => {
  // The lookahead leaves a header alone that has the mark already, so applying this at each save
  // adds the line once.
  const editedHead = (head: string) => head.replace(/^---\n(?!edited)/, '---\nedited\n')
  wiki = await resetWiki({ [REL]: '---\nrun: 1\n---\nA lake.\n\nB.\n' })
  const view = mount(REL, { saving: { mergesRewrites: true, editedHead } })
  await waitFor(() => expect(view.page.loading).toBe(false))
  view.page.setSuggesting(true)
  view.type('A lake. Mine\n\nB.')
  // The user changes the first paragraph and the rewrite the second, so the merge gives "A lake.
  // Mine" and "C.".
  wiki.write(REL, '---\nrun: 2\n---\nA lake.\n\nC.\n')
  await act(view.page.reread)
  view.type(view.page.draft.replace('Mine', 'Mine, more'))
  // This rewrite is not announced, so the flush has to find it. It touches the paragraph that the
  // user has typed in: "A lake." becomes "The lake." and "Mine, more" stays behind it. The new
  // header is taken too, with the mark put in again.
  wiki.write(REL, '---\nrun: 3\n---\nThe lake.\n\nC.\n')
  expect(await view.flush()).toBe(true)
  expect(wiki.read(REL)).toBe('---\nedited\nrun: 3\n---\nThe lake. Mine, more\n\nC.\n')
})

test('a tool builds on unsaved words, what is typed during its write is kept, and only its change is left to review', async () => {
  wiki = await resetWiki({ [REL]: 'A.\n\nB.\n' })
  const view = mount(REL, { alwaysReview: true })
  await waitFor(() => expect(view.page.loading).toBe(false))
  view.type('A. Mine, more\n\nB.')
  const base = await appToolDeps.readWikiPage(REL)
  expect(base).toBe('A. Mine, more\n\nB.\n')
  // Removes itself first, so that the typing happens during the tool's write and not again during
  // the save that follows.
  const stopTyping = wiki.before('wiki_write_file', () => {
    stopTyping()
    view.type('A. Mine, more and more\n\nB.')
  })
  expect(await appToolDeps.writeWikiPage(REL, base.replace('B.', 'C.'), base, 'a part')).toBe(true)
  expect([await view.flush(), wiki.read(REL)]).toEqual([true, 'A. Mine, more and more\n\nC.\n'])
  // Only "C." goes back to "B.", which shows that the user's words went into the snapshot while
  // the tool's change stayed pending.
  await act(view.page.review.revertAll)
  expect(wiki.read(REL)).toBe('A. Mine, more and more\n\nB.\n')
})

test('typing draws the view only once, yet the view and the index get the last letter', async () => {
  const view = await openText('Old.\n')
  const applyDraft = vi.spyOn(useWikiIndexStore.getState(), 'applyDraft')
  const press = (body: string) => flushSync(() => view.page.setDraft(body, { isModuleState: false }))
  press('Old. N')
  const drawn = view.page
  press('Old. New.')
  // The second key press draws nothing, yet the object from the first one gives the new text. Its
  // `draft` must therefore be read live, not copied when the view is drawn.
  expect([view.page === drawn, drawn.saveState, drawn.draft]).toEqual([true, 'pending', 'Old. New.'])
  await waitFor(() => expect(applyDraft).toHaveBeenLastCalledWith(REL, 'Old. New.\n'))
})

test('when the program changes two open pages in a row, both show their new text', async () => {
  const lakes = await openText('Old.\n')
  const rivers = await open(OTHER)
  wiki.write(REL, 'One.\n')
  wiki.write(OTHER, 'Two.\n')
  await act(() => {
    // Both notes come in one synchronous turn, with no drawing in between. A view that looked only
    // at the latest note would miss its own.
    for (const rel of [REL, OTHER]) useWikiStore.getState().noteExternalWrite(rel)
  })
  await waitFor(() => expect([lakes.page.draft, rivers.page.draft]).toEqual(['One.', 'Two.']))
})

test('a read that returns after the user began to type does not replace the typing', async () => {
  const view = await openText('Old.\n')
  const letRead = delay('wiki_read_file')
  wiki.write(REL, 'Theirs.\n')
  // Focus makes the hook read the file again. That read is held, so the typing below comes before
  // its result.
  await act(() => void window.dispatchEvent(new FocusEvent('focus')))
  view.type('Mine.')
  letRead()
  await settle()
  expect(view.page).toMatchObject({ draft: 'Mine.', externalChange: 'changed' })
})

test.each([
  ['keepLocalVersion', 'Mine, more.'],
  ['loadExternalVersion', 'Theirs, again.'],
] as const)('a change by another program is not overwritten until the user chooses: %s', async (choice, body) => {
  const view = await openText('Old.\n')
  wiki.write(REL, 'Theirs.\n')
  view.type('Mine.')
  expect([await view.flush(), view.page.externalChange, isDirty()]).toEqual([false, 'changed', true])
  // The file changes once more while the choice is open. Loading must give this newer text, and
  // keeping must not lose it.
  wiki.write(REL, 'Theirs, again.\n')
  view.type('Mine, more.')
  expect([await view.flush(), wiki.read(REL)]).toEqual([false, 'Theirs, again.\n'])

  await act(() => view.page[choice]())
  expect([await view.flush(), wiki.read(REL), view.page.draft, isDirty()]).toEqual([true, `${body}\n`, body, false])
  await expect.poll(keptTexts).not.toContain(wiki.root)
  // The text that was written over can still be found in the history, so it was committed before
  // the user's version replaced it.
  if (choice === 'keepLocalVersion') expect(wiki.git('log', '-p')).toContain('+Theirs, again.')
})

test("a module's state gives way to another writer, also after typing that is saved, but unsaved typing does not", async () => {
  const view = await openText('Old.\n')
  view.type('Mine.')
  await view.flush()
  view.setModuleState('Mine. 1')
  wiki.write(REL, 'Theirs.\n')
  // The typed "Mine." was saved before, so only the module's state is unsaved, and the other
  // writer's text replaces it without a conflict.
  expect([await view.flush(), view.page.externalChange, view.page.draft]).toEqual([true, null, 'Theirs.'])

  view.setModuleState('Theirs. 1')
  const letWrite = delay('wiki_write_file')
  const saving = view.flush()
  await waitFor(() => expect(view.page.saveState).toBe('saving'))
  view.type('Mine again. 1')
  // State set on top of unsaved typing does not turn that typing into mere state. The draft still
  // counts as the user's, so the next foreign change is a conflict.
  view.setModuleState('Mine again. 2')
  view.page.setSuggesting(true)
  letWrite()
  await saving
  wiki.write(REL, 'Theirs again.\n')
  expect([await view.flush(), view.page.externalChange, view.page.draft]).toEqual([false, 'changed', 'Mine again. 2'])
})

test("a module's state neither holds up the deletion of its page nor brings the page back", async () => {
  const view = await openText('Old.\n')
  await withPagesHeld(wiki.root, [REL], async () => {
    view.setModuleState('Old. 1')
    // The hold ends only after this callback. A flush that waited for it here would never return.
    expect(await view.flush()).toBe(true)
    wiki.remove(REL)
  })
  expect([await view.flush(), view.page.externalChange, wiki.exists(REL)]).toEqual([true, null, false])
  expect(await keptTexts()).not.toContain(wiki.root)
})

test('a page that was deleted under typing comes back only when the user says so', async () => {
  const view = await openText('Old.\n')
  wiki.remove(REL)
  view.type('Mine.')
  expect([await view.flush(), view.page.externalChange, wiki.exists(REL)]).toEqual([false, 'deleted', false])
  // Git deletes a folder with its last page.
  wiki.remove('输出')
  // The folder is gone as well, so keeping the text has to bring back both.
  await act(() => view.page.keepLocalVersion())
  expect([await view.flush(), wiki.read(REL)]).toEqual([true, 'Mine.\n'])
})

test.each([
  ['is saved when the file is as it was', 'Old.\n', null, 'Mine.\n'],
  ['waits for a choice when the file has changed', 'Theirs.\n', 'changed', 'Theirs.\n'],
])('text that could not be saved is there in the next view, and %s', async (_name, file, externalChange, after) => {
  const warning = vi.spyOn(toast, 'warning')
  const first = await openText('Old.\n')
  const mend = failWrites()
  first.type('Mine.')
  expect([await first.flush(), first.page.saveState, isDirty()]).toEqual([false, 'error', true])
  first.unmount()
  await waitFor(() => expect(warning).toHaveBeenCalledOnce())
  // Once the view is closed the text is kept elsewhere, and the wiki no longer counts as having
  // unsaved changes.
  expect(isDirty()).toBe(false)

  mend()
  // The kept text is compared with the file it was typed over: "Old." again means that it can be
  // saved, "Theirs." means that the user must choose.
  wiki.write(REL, file)
  const second = await open()
  expect(second.page).toMatchObject({ draft: 'Mine.', externalChange })
  await second.flush()
  expect(wiki.read(REL)).toBe(after)
})

test('what is typed while the page is being renamed follows it', async () => {
  const view = await openText('Old.\n')
  const moved = '输出/Ponds.md'
  await act(() =>
    withPagesHeld(wiki.root, [REL], () => {
      // Typed after the hold has begun and before the file moves, so the draft belongs to the old
      // path and has to be carried to the new one.
      view.page.setDraft('Mine.')
      wiki.write(moved, wiki.read(REL))
      wiki.remove(REL)
      useWikiStore.getState().noteRelMoves(wiki.root, [{ from: REL, to: moved }])
    }),
  )
  view.rerender(moved)
  // Nothing is awaited after the new path is shown: the draft must be there in the first drawing,
  // without a loading state.
  expect([view.page.loading, view.page.draft]).toEqual([false, 'Mine.'])
  await view.flush()
  expect([wiki.read(moved), wiki.exists(REL)]).toEqual(['Mine.\n', false])
  await expect.poll(keptTexts).not.toContain(wiki.root)
})

test.each([
  ['another page', OTHER, REL, 'wiki_write_file', 'See [[Ponds]] and [[Lakes]], mine.\n'],
  ['the page itself', REL, '输出/Ponds.md', 'wiki_create_file', 'See [[Rivers]] and [[Ponds]], mine.\n'],
] as const)(
  'typing beside a link that the rename of %s rewrites is no conflict',
  async (_name, renamed, shown, command, saved) => {
    const view = await openText('See [[Rivers]] and [[Lakes]].\n')
    // The typing lands just as the rename issues its command. In the first case "[[Rivers]]"
    // becomes "[[Ponds]]" in the file while ", mine" is added in the view, and both must survive.
    const stopTyping = wiki.before(command, () => {
      stopTyping()
      view.type('See [[Rivers]] and [[Lakes]], mine.')
    })
    await act(() => renameOutput(wiki.root, renamed, 'Ponds'))
    view.rerender(shown)
    await settle(shown)
    expect([view.page.externalChange, await view.flush(), wiki.read(shown)]).toEqual([null, true, saved])
    // The snapshot equals the saved text, so neither the new link nor the typing is left to
    // review.
    expect((await readReviewState(wiki.root, shown))?.reviewSnapshot).toBe(saved)
  },
)

test('whoever closes a page during its rename waits, and its last words are saved under the new name', async () => {
  const view = await openText('Old.\n')
  const warning = vi.spyOn(toast, 'warning')
  const closing = Promise.withResolvers<boolean>()
  const stop = wiki.before('wiki_create_file', () => {
    stop()
    view.type('Mine.')
    // Asked while the view is still mounted and the rename is under way. Resolving with a promise
    // makes `closing` wait for its answer.
    closing.resolve(canClosePages([REL]))
    view.unmount()
  })
  await act(() => renameOutput(wiki.root, REL, 'Ponds'))
  expect(await closing.promise).toBe(true)
  await waitFor(() => expect(wiki.read('输出/Ponds.md')).toBe('Mine.\n'))
  expect([wiki.exists(REL), warning.mock.calls, isDirty()]).toEqual([false, [], false])
})

test('a view that opens while the program changes its page shows the words typed in the closed view, and saves new ones', async () => {
  const view = await openText('Old.\n')
  const [begun, end] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const changing = withPagesHeld(wiki.root, [REL], () => {
    begun.resolve()
    return end.promise
  })
  // The words must be typed while the hold is in force, so the test waits until its callback has
  // started.
  await begun.promise
  view.type('Mine.')
  view.unmount()
  const next = await open()
  expect(next.page.draft).toBe('Mine.')
  end.resolve()
  await changing
  await settle()
  next.type('Mine, and more.')
  // There is no flush here: the new view has to save by itself once the hold has ended.
  await waitFor(() => expect(wiki.read(REL)).toBe('Mine, and more.\n'))
  expect(next.page.externalChange).toBeNull()
  await expect.poll(keptTexts).not.toContain(wiki.root)
})

test('a tool that is about to write a page waits for its rename, and leaves no second page', async () => {
  const view = await openText('Old.\n')
  const writing = Promise.withResolvers<boolean>()
  const stop = wiki.before('wiki_create_file', () => {
    stop()
    // A refusal and a thrown error both count as not written. What matters is that the old path
    // does not come back and the renamed page keeps its text.
    writing.resolve(appToolDeps.writeWikiPage(REL, 'Theirs.\n', 'Old.\n', 'nothing').catch(() => false))
  })
  await act(() => renameOutput(wiki.root, REL, 'Ponds'))
  expect([await writing.promise, wiki.exists(REL), wiki.read('输出/Ponds.md')]).toEqual([false, false, 'Old.\n'])
  view.unmount()
})

test('typing and leaving at once accepts none of the pending changes', async () => {
  wiki = await resetWiki({ [REL]: 'One.\n\nTwo by the assistant.\n' })
  // Makes the shorter text the snapshot, so "by the assistant" is a pending change when the page
  // opens.
  await markUserEdited(wiki.root, REL, 'One.\n\nTwo.\n')
  const view = await open()
  view.type('One, mine.\n\nTwo by the assistant.')
  view.unmount()
  await settle()
  // The user's "mine" has entered the snapshot, but the second paragraph has not, so it is still
  // up for review.
  expect((await readReviewState(wiki.root, REL))?.reviewSnapshot).toBe('One, mine.\n\nTwo.\n')
})

test("an older topic is saved once in its native form, which is nobody's edit", async () => {
  wiki = await resetWiki({ [TOPIC]: '---\nstatus: 未解答\n---\nA note.\n' })
  const view = await open(TOPIC)
  // While the native file is missing the expression is false, which fails the check and makes it
  // run again.
  await waitFor(() => expect(wiki.exists(TOPIC_FILE) && view.page.saveState).toBe('saved'))
  view.unmount()
  await (await open(TOPIC)).flush()
  expect(writes()).toHaveLength(1)
  expect((await readReviewState(wiki.root, TOPIC))?.editedByUser).not.toBe(true)
})

const paragraphs = (...texts: string[]) => ({
  type: 'doc',
  content: texts.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})
/**
 * The given fields come last, so they replace the defaults and may add some that the format does
 * not know.
 */
const topicText = (fields = {}) =>
  serializeNativeTopicDoc({ format: 'quillmere-topic', version: 1, head: '', doc: paragraphs('A note.'), ...fields })

test('an older topic in a folder that refuses writes can be read and left, with nothing called unsaved', async () => {
  wiki = await resetWiki({ [TOPIC]: 'Old.\n' })
  failWrites()
  const view = await open(TOPIC)
  // The failed conversion holds nothing that the user wrote, so it is not reported. The same
  // failure counts as soon as the document is changed below.
  expect([await view.flush(), view.page.saveState, view.page.saveFailure, isDirty()]).toEqual([
    true,
    'saved',
    null,
    false,
  ])
  await act(() => view.page.setDocument({ type: 'doc', content: [] }))
  expect([await view.flush(), view.page.saveFailure]).toEqual([false, 'disk failure'])
})

test("a topic's text is saved without touching its header, its folders or what a newer release added", async () => {
  const rest = {
    head: '---\nstatus: 已回答\n---\n',
    materials: { folders: [{ id: 'f', name: 'Maps', parentId: null }], placements: {} },
    fromNewerRelease: 1,
  }
  wiki = await resetWiki({ [TOPIC_FILE]: topicText(rest) })
  const view = await open(TOPIC)
  await act(() => view.page.setDocument(paragraphs('Mine.')))
  await view.flush()
  expect(parseNativeTopicDoc(wiki.read(TOPIC_FILE))).toMatchObject({ ...rest, doc: paragraphs('Mine.') })
})

test('a topic stays on the screen while it is renamed, also when its file is read after it has gone', async () => {
  wiki = await resetWiki({ [TOPIC_FILE]: topicText() })
  const view = await open(TOPIC)
  const moved = 'questions/Whence.md'
  await withPagesHeld(wiki.root, [TOPIC], async () => {
    wiki.write('questions/Whence.tiptap.json', wiki.read(TOPIC_FILE))
    wiki.remove(TOPIC_FILE)
    // The file is gone but the move is not yet known, so this read finds nothing. The topic must
    // stay without an error until the move is noted.
    await note(TOPIC)
    await settle(TOPIC)
    expect(view.page.error).toBe(null)
    useWikiStore.getState().noteRelMoves(wiki.root, [{ from: TOPIC, to: moved }])
  })
  view.rerender(moved)
  await settle(moved)
  expect([view.page.error, view.page.loading]).toEqual([null, false])
})

test('a research note that has become a summary meanwhile is not written back', async () => {
  wiki = await resetWiki({ [TOPIC_FILE]: topicText() })
  const view = await open(TOPIC)
  // With this flag in the file the user's longer note is given up: the flush succeeds, and the
  // view takes the file's text instead of reporting a conflict.
  const reset = topicText({ doc: { type: 'doc', content: [{ type: 'paragraph' }] }, noResearchNote: true })
  wiki.write(TOPIC_FILE, reset)
  await act(() => view.page.setDocument(paragraphs('A note, longer.')))
  expect([await view.flush(), view.page.fullText, wiki.read(TOPIC_FILE)]).toEqual([true, reset, reset])
})

test('a topic that the editor cannot show whole is not opened, until its file is mended', async () => {
  wiki = await resetWiki({ [TOPIC_FILE]: topicText({ doc: { type: 'doc', content: [{ type: 'hologram' }] } }) })
  const view = await open(TOPIC)
  expect(view.page.error).toContain('hologram')
  // A topic that failed to open has no draft to change, so this must not lead to a write over the
  // file.
  await act(() => view.page.setDocument(paragraphs('Mine.')))
  await view.flush()
  expect(writes()).toEqual([])
  wiki.write(TOPIC_FILE, topicText())
  await note(TOPIC)
  await waitFor(() => expect(view.page).toMatchObject({ error: null, document: paragraphs('A note.') }))
})
