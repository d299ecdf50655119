// What the layouts, the selection bar and the dialogs of the home call. The handlers never change during a visit, so
// that no card is drawn again because of them.

import { i18n } from '../../i18n/index.ts'
import { flashIntoView } from '../../widgets/flashIntoView.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import {
  createTopicPage,
  deleteTopics,
  type NewTopic,
  renameTopicPage,
  setTopicsStatus,
} from '../../wiki/topics/topicActions.ts'
import { toggleTopicPin } from '../../wiki/topics/topicPins.ts'
import type { TopicStatus, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { type HomeStore, NO_SELECTION, selectTopic, selectTopics } from './homeState.ts'
import type { TopicsDisplayActions } from './topicsDisplay.ts'

export type TopicHandlers = ReturnType<typeof topicHandlers>

interface Home {
  root: string
  store: HomeStore
  display: TopicsDisplayActions
  onOpenPage(rel: string): void
}

export function topicHandlers({ root, store, display, onOpenPage }: Home) {
  const { getState: get, setState: set } = store
  const onClearSelection = () => set(NO_SELECTION)
  const onSelectMany = (rels: readonly string[], isOn: boolean) => set(selectTopics(get(), rels, isOn))

  /** Closes the title's field, unless the user has begun to rename another topic meanwhile. */
  function endRename({ rel }: WikiPageEntry): void {
    if (get().editingRel === rel) set({ editingRel: null })
  }

  async function setStatus(pages: readonly WikiPageEntry[], status: TopicStatus): Promise<void> {
    const [first, ...others] = await setTopicsStatus(root, pages, status)
    if (first === undefined) return
    display.expand(status)
    if (others.length === 0) flashTopic(first)
  }

  return {
    onOpen: ({ rel }: WikiPageEntry) => onOpenPage(rel),
    onSelect({ rel }: WikiPageEntry, isRange: boolean): void {
      const order = topicCells().map(({ dataset }) => dataset.topicRel ?? '')
      set(selectTopic(get(), rel, isRange, order))
    },
    onSelectMany,
    onClearSelection,
    onToggleGroup: display.toggleCollapsed,
    onTogglePin: ({ rel, title }: WikiPageEntry) => toggleTopicPin(root, rel, title),

    onSetStatus: (page: WikiPageEntry, status: TopicStatus) => setStatus([page], status),
    onSetStatusMany(pages: readonly WikiPageEntry[], status: TopicStatus): Promise<void> {
      onClearSelection()
      return setStatus(pages, status)
    },

    onStartRename: ({ rel }: WikiPageEntry) => set({ editingRel: rel }),
    onCancelRename: endRename,
    /** Throws an error whose message is shown under the field. */
    async onCommitRename(page: WikiPageEntry, title: string): Promise<void> {
      const wasSelected = get().selected.has(page.rel)
      const newRel = await renameTopicPage(root, page.rel, title)
      if (wasSelected) onSelectMany([newRel], true)
      endRename(page)
      flashTopic(newRel)
    },

    onCreate: (status: TopicStatus) => set({ newTopicStatus: status }),
    async onConfirmCreate(topic: NewTopic): Promise<void> {
      const created = await createTopicPage(root, topic)
      if (created === null) return
      set({ newTopicStatus: null })
      display.expand(topic.status)
      showUndoNotice({
        message: i18n.t('topics:home.created'),
        undo: created.undo,
        failureText: i18n.t('topics:assign.undoCreateFailed'),
      })
      flashTopic(created.rel)
    },

    onDelete: (pages: readonly WikiPageEntry[]) => set({ deleteTargets: pages }),
    /** After a failure the dialog stays open with the topics that are still there. */
    async onConfirmDelete(): Promise<void> {
      const { deleteTargets, deleting } = get()
      if (deleting) return
      set({ deleting: true })
      const gone = await deleteTopics(
        root,
        deleteTargets.map(({ rel }) => rel),
      )
      const left = deleteTargets.filter(({ rel }) => !gone.includes(rel))
      set({ deleting: false, deleteTargets: left, ...(left.length === 0 && NO_SELECTION) })
    },
  }
}

/** Every topic of the layout has its cell, also out of sight, so these are the layout's order (see `TopicList`). */
function topicCells(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('main [data-topic-rel]')]
}

export function topicCell(rel: string | null): HTMLElement | undefined {
  return topicCells().find(({ dataset }) => dataset.topicRel === rel)
}

function flashTopic(rel: string): void {
  flashIntoView(() => topicCell(rel))
}
