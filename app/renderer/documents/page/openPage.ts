// One page while a view shows it: the draft that is being edited, and how it stands to the file. It follows the page
// through a rename. What others write reaches the editor through `showIn`, block by block, so the user can type on.
//
// Three rules keep every word. Reads and writes take turns in the page's queue, and what was read is judged against
// the draft only when it arrives. A write names the text that it replaces, so it cannot overwrite what nobody has seen.
// Text that does not reach the file is kept (`keptTexts.ts`), and the next view of the page starts from it.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { createStore, type StoreApi } from 'zustand'
import type { EditorChange, ShownText } from '../../editor/editorProps.ts'
import { i18n } from '../../i18n/index.ts'
import { inQueueOfOpenPage } from '../../wiki/changePage.ts'
import { createPageAutosave, type SaveState } from '../../wiki/pageAutosave.ts'
import { rewriteBetween } from '../../wiki/pages/pageRewrites.ts'
import { wasWrittenByTool } from '../../wiki/pages/toolWrites.ts'
import { noteTypedCode } from '../../wiki/pages/typedCode.ts'
import { noteUserSave } from '../../wiki/pages/typedWords.ts'
import { isPageHeld } from '../../wiki/pageWriteHolds.ts'
import { mergeRewrittenText } from '../../wiki/review/mergeRewrittenText.ts'
import { rewritePageState } from '../../wiki/review/pageState.ts'
import { createTextKeeper } from '../../wiki/textKeeper.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { onExternalWrite, useWikiStore } from '../../wiki/useWikiStore.ts'
import {
  commitWiki,
  ensureFolderOf,
  isStaleWrite,
  readFile,
  readFileIfPresent,
  writeFile,
} from '../../wiki/wikiService.ts'
import { changeDraft, type DraftChange, draftOfText, haveSameBody, isTopicRel, type PageDraft } from './pageDraft.ts'
import { recordUserSave } from './reviewSnapshots.ts'

/** What happened to the file under unsaved text. Nothing is written until the user has decided. */
export type ExternalChange = 'changed' | 'deleted'

/** How a kind of page is saved that differs from the wiki's own. */
export interface SavingRules {
  /** Returns the header of the page once the user has changed its body. */
  editedHead?(head: string): string
  /** Unsaved text is merged into the file whoever changed it. Otherwise the user chooses, unless it was a tool. */
  mergesRewrites?: boolean
  /** How long a save waits for its commit. */
  commitIdleMs?: number
}

export interface OpenPageState {
  /** Changes when the page is renamed. */
  rel: string
  /** Null until the page is loaded. */
  draft: PageDraft | null
  /** The text as last loaded or saved, which the draft was made from. */
  content: string
  error: string | null
  /** Grows with each change that came from the editor, which shows it already. */
  editorChanges: number
  saveState: SaveState
  /** Why the last write failed. It stays while the user types on, until one succeeds or none is needed. */
  saveFailure: string | null
  externalChange: ExternalChange | null
  /** The last look at the folder did not find the page. */
  isFileGone: boolean
}

export interface OpenPage {
  /** Stays the same while the page is renamed, and differs from that of every other open page. */
  readonly key: number
  readonly store: StoreApi<OpenPageState>
  /** Loads the page and follows its file. Returns the way to close it, which tells whether all was saved. */
  open(): () => Promise<boolean>
  /** A module's state is a background change: it does not put off a waiting save, and gives way to other writers. */
  edit(change: DraftChange, fromEditor?: EditorChange): void
  /** Connects the editor that was made from the draft, so that it shows what others write. Returns the way to stop. */
  showIn(editor: ShownText): () => void
  isUnsaved(): boolean
  /** Returns whether unsaved text of this page is waiting in the database. */
  isTextKept(): boolean
  setPaused(isPaused: boolean): void
  flush(): Promise<boolean>
  /** Reads the file again. Never fails. */
  reread(): Promise<void>
  /** Tells the page that its file now holds `text`, which the caller has just written. */
  adoptFileText(text: string): void
  loadExternalVersion(): Promise<void>
  keepLocalVersion(): Promise<void>
}

/** How the draft stands to its file. It is replaced as a whole. */
interface Standing {
  /** What the next write expects to replace; null for no file. It differs from `content` after "Keep my changes". */
  readonly fileText: string | null
  /** False for a draft as it was loaded, which may still be unsaved: an older topic in its native form. */
  readonly isEdited: boolean
  /** The draft after the user's last edit, until that is written. A background change is no such edit. */
  readonly unwrittenEdit: PageDraft | null
}

let lastKey = 0

export function createOpenPage(root: string, firstRel: string, rules: SavingRules = {}): OpenPage {
  const { editedHead, mergesRewrites, commitIdleMs } = rules
  const store = createStore<OpenPageState>(() => ({
    rel: firstRel,
    draft: null,
    content: '',
    error: null,
    editorChanges: 0,
    saveState: 'saved',
    saveFailure: null,
    externalChange: null,
    isFileGone: false,
  }))
  const { getState, setState } = store
  const page = {
    root,
    get rel() {
      return getState().rel
    },
    commitIdleMs,
    isUnsaved,
    givesWay: () => !hasUnsavedEdit(),
    write,
    keep,
    onStateChange: showSaveState,
  }
  const autosave = createPageAutosave(page)

  const keeper = createTextKeeper(page)
  let standing = standingOf(null)
  /** An older topic's native form could not be written. Reading it needs none, so it waits for the first edit. */
  let isConversionPutOff = false
  let isOpen = false
  let editor: ShownText | null = null

  function isUnsaved(): boolean {
    const { draft, externalChange, isFileGone } = getState()
    const { fileText, isEdited, unwrittenEdit } = standing
    if (draft === null || (isFileGone && unwrittenEdit === null)) return false
    if (isConversionPutOff && !isEdited) return false
    return externalChange !== null || draft.fullText !== fileText
  }

  function hasUnsavedEdit(): boolean {
    return standing.unwrittenEdit !== null && isUnsaved()
  }

  function noteEdited(): void {
    standing = { ...standing, isEdited: true, unwrittenEdit: getState().draft }
  }

  function showSaveState(saveState: SaveState): void {
    if (saveState !== getState().saveState) setState({ saveState })
    if (saveState !== 'saved') return
    if (getState().saveFailure !== null) setState({ saveFailure: null })
    keeper.forget()
  }

  async function keep(): Promise<void> {
    const { draft, content } = getState()
    if (draft && standing.isEdited) await keeper.keep(draft.fullText, content)
  }

  /**
   * Takes over the file's `text`, with `draft` as what is being edited. Returns false when that must wait, since a word
   * is being composed: the file is read again once the word has ended.
   */
  function takeIn(text: string, draft = draftOfText(page.rel, text)): boolean {
    const { rel, draft: shown } = getState()
    // When only the header changed, the editor has nothing to show.
    if (shown && !haveSameBody(shown, draft)) {
      const wordEnd = editor?.update({ rel, body: draft.body, document: draft.topic?.doc ?? null })
      if (wordEnd) {
        void wordEnd.then(reread)
        return false
      }
    }
    standing = standingOf(text)
    setState({ draft, content: text, error: null, externalChange: null })
    autosave.noteChange()
    return true
  }

  async function load(): Promise<void> {
    const { rel } = page
    const kept = await keeper.find()
    if (!kept) {
      takeIn(await readFile(root, rel))
      return
    }
    const text = await readFileIfPresent(root, rel)
    takeIn(kept.base, draftOfText(rel, kept.text))
    noteEdited()
    keeper.takeOver()
    seeFile(text)
  }

  /** Decides what it means that the file holds `text` now. */
  function seeFile(text: string | null): void {
    const { draft } = getState()
    // A file that is missing during a rename is about to turn up under its new name.
    if (!draft || (text === null && isPageHeld(root, page.rel))) return
    // A deleted page without unsaved text leaves the screen. A word that is being composed counts only once it has ended.
    const word = text === null && !isUnsaved() && editor?.unfinishedWord()
    if (word) {
      void word.then(reread)
      return
    }
    setState({ isFileGone: text === null })
    if (text === standing.fileText) {
      setState({ error: null, externalChange: null })
    } else if (text === null) {
      if (isUnsaved()) setState({ externalChange: 'deleted' })
    } else if (!hasUnsavedEdit() || text === draft.fullText || wasNoteConverted(page.rel, draft, text)) {
      takeIn(text)
    } else if (!followRewrite(text, draft) && !mergeInto(text, draft)) {
      setState({ externalChange: 'changed' })
    }
    autosave.noteChange()
  }

  /** Rewrites the unsaved text as the program has rewritten the file. False when the file was changed otherwise. */
  function followRewrite(text: string, { fullText: typed }: PageDraft): boolean {
    const transform = rewriteBetween(root, page.rel, standing.fileText, text)
    if (!transform) return false
    if (takeIn(text, draftOfText(page.rel, transform(typed)))) noteEdited()
    return true
  }

  /** Carries the unsaved edits over into the file's new text. False when the user has to choose instead. */
  function mergeInto(text: string, { fullText: typed }: PageDraft): boolean {
    const { rel, content } = getState()
    if (!mergesRewrites && !wasWrittenByTool(root, rel, text)) return false
    const base = markedAsEdited(draftOfText(rel, content)).fullText
    const mergedText = mergeRewrittenText(base, typed, text, rel)
    if (mergedText === null) return false
    if (takeIn(text, markedAsEdited(draftOfText(rel, mergedText)))) noteEdited()
    return true
  }

  function markedAsEdited(draft: PageDraft): PageDraft {
    return editedHead ? changeDraft(draft, { head: editedHead(draft.head) }) : draft
  }

  function reread(): Promise<void> {
    return inQueueOfOpenPage(page, async () => {
      if (!isOpen) return
      const { rel } = page
      if (!getState().draft) return load().catch((error: unknown) => showError(error, 'editor:common.readFailed'))
      try {
        const text = await (isTopicRel(rel) && !isUnsaved() ? readFile : readFileIfPresent)(root, rel)
        // A page that was renamed meanwhile is read again.
        if (rel === page.rel) seeFile(text)
      } catch (error) {
        // The error takes the editor's place, so it must not hide unsaved text. A missing file is no error during a
        // rename, which removes the old one.
        const isMoving = rel !== page.rel || isPageHeld(root, rel)
        if (!isMoving && isTopicRel(rel) && !isUnsaved()) showError(error, 'editor:common.topicReadFailed')
      }
    })
  }

  function showError(error: unknown, fallback: 'editor:common.readFailed' | 'editor:common.topicReadFailed'): void {
    setState({ error: errorMessageOr(error, i18n.t(fallback)) })
  }

  async function write(): Promise<boolean> {
    const { rel, draft, content, externalChange } = getState()
    if (!draft || externalChange) return false
    const text = draft.fullText
    const { fileText, isEdited, unwrittenEdit } = standing
    try {
      await writeFile(root, rel, text, { commit: false, base: fileText ?? undefined })
    } catch (error) {
      if (!isStaleWrite(error)) {
        if (standing.isEdited) setState({ saveFailure: errorMessageOr(error, i18n.t('editor:common.saveFailed')) })
        else isConversionPutOff = true
        throw error
      }
      seeFile(await readFileIfPresent(root, rel))
      // A merged text is written at once: this may be the last save before the application ends.
      return standing.fileText !== fileText && isUnsaved() && write()
    }
    // What was typed during the write is not in the file yet.
    const isAllWritten = standing.unwrittenEdit === unwrittenEdit
    standing = {
      ...standing,
      fileText: text,
      unwrittenEdit: isAllWritten ? null : standing.unwrittenEdit,
    }
    keeper.forget()
    noteTypedCode(content, text)
    noteUserSave(root, rel, { before: content, after: text }, unwrittenEdit !== null)
    const recording = isEdited ? recordUserSave(root, rel, content, text) : recordConversion(root, rel, content, text)
    // The file is written; when its record fails, a later save or scan corrects it.
    await recording.catch(() => {})
    setState({ content: text, isFileGone: false, saveFailure: null })
    useWikiIndexStore.getState().updatePageSoon(rel)
    return true
  }

  function followMoves(): () => void {
    return useWikiStore.subscribe(({ lastRelMoves }, before) => {
      if (lastRelMoves === before.lastRelMoves || lastRelMoves?.root !== root) return
      const move = lastRelMoves.moves.find(({ from }) => from === page.rel)
      if (!move) return
      setState({ rel: move.to })
      autosave.noteChange()
      void reread()
    })
  }

  function showDirty(): void {
    const { saveState, externalChange } = getState()
    useWikiStore.getState().setDirty(isOpen && (saveState === 'error' || externalChange !== null), store)
  }

  return {
    key: ++lastKey,
    store,
    isUnsaved,
    isTextKept: keeper.isKept,
    reread,
    adoptFileText: seeFile,
    setPaused: autosave.setPaused,
    flush: autosave.flush,
    open() {
      isOpen = true
      const stopFollowingMoves = followMoves()
      const stopSaving = autosave.start()
      const stops = [
        onExternalWrite((note) => note.rel === page.rel && void reread()),
        store.subscribe((now, before) => {
          if (now.saveState !== before.saveState || now.externalChange !== before.externalChange) showDirty()
        }),
      ]
      void reread()
      return () => {
        isOpen = false
        for (const stop of stops) stop()
        showDirty()
        // A page that is closed during its rename is saved under its new name.
        return stopSaving().finally(stopFollowingMoves)
      }
    },
    edit(change, fromEditor) {
      const { draft, error, editorChanges } = getState()
      const isBackground = fromEditor?.isModuleState
      if (!draft || error !== null) return
      standing = { ...standing, isEdited: true }
      const changed = changeDraft(draft, change)
      const edited = isBackground || changed.fullText === draft.fullText ? changed : markedAsEdited(changed)
      setState({
        draft: edited,
        editorChanges: fromEditor ? editorChanges + 1 : editorChanges,
      })
      if (isBackground) return autosave.noteChange()
      noteEdited()
      autosave.noteEdit()
    },
    showIn(shown) {
      editor = shown
      return () => {
        if (editor === shown) editor = null
      }
    },
    loadExternalVersion: () =>
      inQueueOfOpenPage(page, async () => {
        const text = await readFileIfPresent(root, page.rel)
        takeIn(text ?? getState().content)
        setState({ isFileGone: text === null })
      }),
    keepLocalVersion: () =>
      inQueueOfOpenPage(page, async () => {
        const { rel } = page
        const replaced = await readFileIfPresent(root, rel)
        if (replaced === null) await ensureFolderOf(root, rel).catch(() => {})
        // The other version may be the user's words too, from another program: it stays in the folder's history.
        else await commitWiki(root, rel).catch(() => {})
        standing = { ...standing, fileText: replaced }
        setState({ externalChange: null })
        autosave.noteChange()
      }),
  }
}

/** Returns the standing of a draft that was just read from its file. */
function standingOf(fileText: string | null): Standing {
  return { fileText, isEdited: false, unwrittenEdit: null }
}

/** The save that only turned an older topic into its native form is nobody's edit. */
function recordConversion(root: string, rel: string, before: string, after: string): Promise<void> {
  return rewritePageState(root, rel, { before, after }, (snapshot) => (snapshot === before ? after : snapshot))
}

/** Returns whether the topic's research note has become a summary meanwhile, and must not be written back. */
function wasNoteConverted(rel: string, { topic }: PageDraft, text: string): boolean {
  try {
    return topic !== null && !topic.noResearchNote && draftOfText(rel, text).topic?.noResearchNote === true
  } catch {
    // A text that cannot be read as a topic is a change like any other.
    return false
  }
}
