// All sources of the library, and the place to file them into topics.

import { Plus } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { toast } from 'sonner'
import { DeleteMaterialDialog } from '../filing/DeleteMaterialDialog.tsx'
import { createTopicAndMove, moveMaterials } from '../filing/moveMaterials.ts'
import { useTranslation } from '../i18n/index.ts'
import type { Book } from '../library/book.ts'
import { Button, ScreenHeader, SearchField } from '../ui/index.ts'
import { PageBreadcrumb } from '../widgets/PageBreadcrumb.tsx'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { BulkBar } from './BulkBar.tsx'
import { MaterialsTable, type TableActions } from './MaterialsTable.tsx'
import { Toolbar } from './Toolbar.tsx'
import { BULK_TOPIC_BUTTON, type Picking, TopicPopover, topicButtonId } from './TopicPopover.tsx'
import { useMaterials } from './useMaterials.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'
import { useSelection } from './useSelection.ts'

/**
 * Ties the search, the filters, the table, the selection bar, the topic picker and the delete
 * dialog together and keeps the state they share. Rows and the selection bar both go through
 * pickTopic, which records the sources to file and the button they were chosen from. The popover
 * hands its choice to file, which needs a wiki root before it moves anything. Deletion works from
 * a list of books in state, filled by a row or by the bar. The table keeps one actions object for
 * the page's whole life, and a ref leads from it to the values of the latest render.
 */
export interface MaterialsPageProps {
  onOpenWorkbenchHome: () => void
  onOpenBook: (bookId: string) => void
  onImport: () => void
}

/**
 * One shared empty list, so that resetting to it when it is already set is no change for React.
 */
const NOTHING: readonly Book[] = []

export function MaterialsPage({ onOpenWorkbenchHome, onOpenBook, onImport }: MaterialsPageProps) {
  const { t } = useTranslation(['materials', 'editor'])
  const { query, setQuery } = useMaterialsFilterStore()
  const materials = useMaterials()
  const { rows, topics, topicOf, topicFilter } = materials
  const { selected, actions: selection } = useSelection(rows)
  /** Only what the user sees is deleted: the search can hide rows that were ticked before it. */
  const deletable = selected.size > 0 ? rows.filter(({ id }) => selected.has(id)) : NOTHING
  const [picking, setPicking] = useState<Picking | null>(null)
  // Kept apart from picking: closing changes this flag alone, and the popover still has its
  // sources and its button while it fades out.
  const [isPickerOpen, setIsPickerOpen] = useState(false)
  const [deleting, setDeleting] = useState(NOTHING)

  // With the picker open beside topic-of-a, a second click on that button gives false and closes
  // it, while a click on topic-of-b gives true and the picker moves there without closing.
  function pickTopic(next: Picking): void {
    // Null topics would look like an empty list in the picker, so the reason is shown and the
    // picker keeps its state.
    if (topics === null) {
      toast.error(useWikiIndexStore.getState().error ?? t('move.failed'))
      return
    }
    setPicking(next)
    setIsPickerOpen(!isPickerOpen || next.buttonId !== picking?.buttonId)
  }

  function clearSelection(): void {
    // The flush removes the selection bar before the focus is checked. With an ordinary update its
    // button would still be in the page and focused, and the focus would be lost afterwards.
    flushSync(selection.clearSelection)
    // A button that had the focus has vanished with the selection.
    if (document.activeElement === document.body)
      document.querySelector<HTMLElement>('tr[tabindex="0"]')?.focus({ preventScroll: true })
  }

  // The selection is cleared after a successful move of two or more sources. A move that returns
  // false keeps the ticks, so the user can try again, and filing a single row leaves a selection
  // made elsewhere alone.
  async function file(bookIds: readonly string[], move: (root: string) => Promise<boolean>): Promise<void> {
    const { root } = useWikiStore.getState()
    if (root === null) toast.info(t('editor:cite.noWikiRoot'))
    else if ((await move(root)) && bookIds.length > 1) clearSelection()
  }

  // Rows keep the same actions, so that they are not rendered again; the actions read the page's current values from
  // this ref.
  const page = useRef({ onOpenBook, pickTopic, topicOf })
  // Runs after each render, having no dependency list, and before the browser paints, so a click
  // finds the values that belong to what is on screen.
  useLayoutEffect(() => {
    page.current = { onOpenBook, pickTopic, topicOf }
  })
  // The initializer runs once. The selection actions are therefore those of the first render and
  // have to stay valid in later ones; whatever depends on the current render must go through the
  // ref.
  const [actions] = useState(
    (): TableActions => ({
      ...selection,
      open: ({ id }) => page.current.onOpenBook(id),
      pickTopic: ({ id }) =>
        page.current.pickTopic({
          bookIds: [id],
          currentRel: page.current.topicOf(id)?.rel,
          buttonId: topicButtonId(id),
        }),
      // A state setter keeps its identity, so it needs no ref. The row's own book is meant here,
      // whatever is ticked.
      delete: (book) => setDeleting([book]),
    }),
  )

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScreenHeader
        actions={
          <>
            <SearchField
              label={t('page.searchPlaceholder')}
              clearLabel={t('filters.clearSearch')}
              value={query}
              onValueChange={setQuery}
              className="w-55"
            />
            <Button onClick={onImport}>
              <Plus />
              {t('page.import')}
            </Button>
          </>
        }
      >
        <PageBreadcrumb
          label={t('page.navLabel')}
          items={[{ label: t('page.workspace'), onClick: onOpenWorkbenchHome }, { label: t('page.title') }]}
        />
      </ScreenHeader>
      <Toolbar topics={topics} topicFilter={topicFilter} />
      <MaterialsTable
        materials={materials}
        selected={selected}
        expandedButton={isPickerOpen ? picking?.buttonId : undefined}
        actions={actions}
      />
      {selected.size > 0 && (
        <BulkBar
          isPicking={isPickerOpen && picking?.buttonId === BULK_TOPIC_BUTTON}
          onPickTopic={() => pickTopic({ bookIds: [...selected], currentRel: undefined, buttonId: BULK_TOPIC_BUTTON })}
          canDelete={deletable.length > 0}
          onDelete={() => setDeleting(deletable)}
          onClear={clearSelection}
        />
      )}
      <TopicPopover
        open={isPickerOpen}
        onClose={() => setIsPickerOpen(false)}
        picking={picking}
        topics={topics ?? []}
        onMove={({ bookIds }, rel) => file(bookIds, (root) => moveMaterials(root, bookIds, rel))}
        onCreate={({ bookIds }, title) => file(bookIds, (root) => createTopicAndMove(root, title, bookIds))}
      />
      <DeleteMaterialDialog books={deleting} onOpenChange={(open) => open || setDeleting(NOTHING)} />
    </div>
  )
}
