// The actions in a document shell: `ShellActions` for the screen around it, `TabHandlers` for its tabs' contents.

import { useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { booksById } from '../library/book.ts'
import type { ReaderPosition } from '../library/position.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { isWideLayout } from '../navigation/useLayoutStore.ts'
import { readOpenFlag, store } from '../platform/pageStorage.ts'
import {
  activeTabOf,
  bookIdFromTabRel,
  bookTabRel,
  findTabById,
  focusedTab,
  mainPane,
  type OpenTabOptions,
} from '../wiki/tabs/tabsState.ts'
import { pageTypeOfRel } from '../wiki/wikiIndex.ts'
import type { DocumentShellProps, MapActions, OpenInShell, ShellActions } from './shellProps.ts'
import type { PageTabs } from './tabs/usePageTabs.ts'

const TOPIC_OUTLINE_KEY = 'wiki.topicOutlineOpen'

export const readTopicOutlineOpen = () => readOpenFlag(TOPIC_OUTLINE_KEY)
export const writeTopicOutlineOpen = (open: boolean) => store(TOPIC_OUTLINE_KEY, String(open))

/**
 * The functions for the tabs' contents. They stay the same for as long as the shell lives, so that a tab is drawn again
 * only when something of its own changes.
 */
export interface TabHandlers extends Pick<ShellActions, 'openPeek' | 'openAlone' | 'openNote' | 'toggleOutline'> {
  openInMainPane: OpenInShell
  followLinkInTab(tabId: string, rel: string, options?: OpenTabOptions): void
  /** Opens a cited source. A place in it opens in a tab; for a source as a whole the screen decides. */
  followSourceLink(bookId: string, options?: { position?: ReaderPosition | undefined }): void
  openTopic(rel: string): void
  /** Shows a page or a source on its own. */
  leaveTo(rel: string, options?: OpenTabOptions): void
  focusPaneOf(tabId: string): void
  toggleFocusMode(tabId: string): void
  clearAnchor(): void
  clearStartEditing(tabId: string): void
  renameOutput: NonNullable<DocumentShellProps['onRenameOutput']>
}

export function useShellActions(tabs: PageTabs, shell: DocumentShellProps, mapActions: MapActions) {
  const { t } = useTranslation('page')
  const { state, enabled, dispatch } = tabs
  const [outlineOpen, setOutlineOpen] = useState(readTopicOutlineOpen)
  const [focusRel, setFocusRel] = useState<string | null>(null)

  // Focus mode holds only while its source is the active tab of some pane. Choosing another tab
  // there, closing it or losing the tabs leaves no such pane.
  const focusPane = enabled ? state.panes.find(({ id }) => activeTabOf(state, id)?.rel === focusRel) : undefined
  // Setting state during the render makes React start over before it draws the children. The test
  // for null keeps this from repeating.
  if (focusRel !== null && !focusPane) setFocusRel(null)
  const focusBookId = focusRel === null ? null : bookIdFromTabRel(focusRel)
  // The selector yields just the title, so other changes to the books do not draw the shell again.
  const focusTitle = useBookStore(({ books }) => focusBookId && books.find(({ id }) => id === focusBookId)?.title)

  const view: ShellView = { tabs, shell, outlineOpen, setOutlineOpen, focusRel, setFocusRel }
  const latest = useRef(view)
  // Runs after every commit, without a dependency list, so that the lasting handlers find the
  // current view when an event calls them.
  useLayoutEffect(() => {
    latest.current = view
  })
  // Created once. The handlers must read through `now()` at the time of the call, since anything
  // they captured here would stay as it was at the first render.
  const [handlers] = useState(() => createTabHandlers(() => latest.current))

  const shown = focusedTab(state)
  const actions: ShellActions = {
    openPeek: handlers.openPeek,
    openAlone: handlers.openAlone,
    openNote: handlers.openNote,
    closeRel: (rel) => dispatch({ type: 'closeRel', rel }),
    activeRel: shown && !shown.main ? shown.rel : null,
    ...mapActions,
    outlineOpen,
    toggleOutline: handlers.toggleOutline,
    focus: focusPane ? { title: focusTitle || t('shell.source'), onExit: () => setFocusRel(null) } : null,
  }
  return { actions, handlers, focusPaneId: focusPane?.id }
}

interface ShellView {
  tabs: PageTabs
  shell: DocumentShellProps
  outlineOpen: boolean
  setOutlineOpen(open: boolean): void
  /** The source that fills the shell. */
  focusRel: string | null
  setFocusRel(rel: string | null): void
}

function createTabHandlers(now: () => ShellView): TabHandlers {
  // This may be taken once, because `usePageTabs` keeps `dispatch` the same across renders. The
  // state may not, hence the `now()` in `find`.
  const { dispatch } = now().tabs
  const find = (tabId: string) => findTabById(now().tabs.state, tabId)

  // Of the options only the position is used, and only for a source.
  function leaveTo(rel: string, { position }: OpenTabOptions = {}): void {
    const bookId = bookIdFromTabRel(rel)
    if (bookId === null) now().shell.onOpenPage(rel)
    else now().shell.onOpenBook(bookId, position ? { position } : undefined)
  }

  function openPeek(rel: string, options?: OpenTabOptions): void {
    if (now().tabs.enabled) now().tabs.openPeek(rel, options)
    else leaveTo(rel, options)
  }

  function openAlone(rel: string): void {
    // Read at the moment of the call and not subscribed to, as this runs outside a render.
    const book = booksById(useBookStore.getState().books).get(bookIdFromTabRel(rel) ?? '')
    // The shell opens such a source itself: the screen would only open it beside the topic again.
    if (now().shell.left && isWideLayout() && book && book.format !== 'transcript') {
      // React batches the two updates, so the tab is already active when `focusRel` is checked.
      // Set on its own for a tab that is not active, it would be cleared at once.
      openPeek(rel)
      now().setFocusRel(rel)
    } else leaveTo(rel)
  }

  function openNote(): void {
    const { id, tabs } = mainPane(now().tabs.state)
    if (tabs[0]) dispatch({ type: 'activate', pane: id, tabId: tabs[0].id })
  }

  function focusPaneOf(tabId: string): void {
    const found = find(tabId)
    if (found) dispatch({ type: 'focusPane', pane: found.pane.id })
  }

  return {
    leaveTo,
    openPeek,
    openAlone,
    openNote,
    focusPaneOf,
    // The options are spread first, so they cannot replace the type, the page or the pane.
    openInMainPane: (rel, options) => dispatch({ ...options, type: 'open', rel, pane: mainPane(now().tabs.state).id }),
    followLinkInTab(tabId, rel, { readOnly, blockId, position, background } = {}) {
      const found = find(tabId)
      if (!found) return
      // A pinned tab keeps its page, so its links open a new tab in the same pane, as links asked
      // for in the background do.
      if (background || found.tab.pinned) {
        // Read-only passes from a tab to what is opened from it, except to an excerpt: a link from
        // a read-only tab to one opens it without that flag.
        const isReadOnly = (readOnly || found.tab.readOnly) && pageTypeOfRel(rel) !== 'excerpt'
        dispatch({ type: 'open', rel, readOnly: isReadOnly, blockId, position, background, pane: found.pane.id })
      } else {
        // `dispatch` first saves the page being left, so the tab stays where it is if that fails
        // and the user declines to leave.
        dispatch({ type: 'navigate', tabId, rel, blockId, position })
      }
    },
    followSourceLink: (bookId, options) => (options?.position ? openPeek : leaveTo)(bookTabRel(bookId), options),
    // The shell's own topic is already open in the main pane, so it is brought forward instead of
    // being opened anew.
    openTopic: (rel) => (rel === now().shell.page.rel ? openNote() : leaveTo(rel)),
    toggleFocusMode(tabId) {
      const { focusRel, setFocusRel } = now()
      focusPaneOf(tabId)
      // While a source fills the shell, a call for whichever tab ends that. Otherwise the tab's
      // page is taken, or null if the tab has gone.
      setFocusRel(focusRel === null ? (find(tabId)?.tab.rel ?? null) : null)
    },
    toggleOutline() {
      const { outlineOpen, setOutlineOpen } = now()
      setOutlineOpen(!outlineOpen)
      // Stored with the same value as the state, so that the next shell to mount starts with the
      // outline as it was left.
      writeTopicOutlineOpen(!outlineOpen)
    },
    clearAnchor: () => dispatch({ type: 'clearAnchor' }),
    clearStartEditing: (tabId) => dispatch({ type: 'clearStartEditing', tabId }),
    // Gives null when the shell has no rename function or when that returns nothing.
    renameOutput: async (...rename) => (await now().shell.onRenameOutput?.(...rename)) ?? null,
  }
}
