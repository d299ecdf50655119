// Picks sources of the library for a topic. The library may be large, so only the rows in sight are drawn.

import { Plus } from 'lucide-react'
import { type KeyboardEvent, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import type { Book } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  SearchField,
  TypeTile,
} from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { useRowWindow } from '../../widgets/useRowWindow.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { topicRelsByBook } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'

const TOPIC_TITLE_LENGTH = 16
/**
 * Headings and books share this height: `draw` places row 3 at 3 * 34 = 102 px, and `useRowWindow`
 * gets the same number. A taller row would overlap the next.
 */
const ROW_PX = 34

interface AddMaterialsDialogProps {
  topicRel: string
  onCancel(): void
  /**
   * Without it the import button stays visible but disabled.
   */
  onImport: (() => void) | undefined
  /** Gets the ids in the order in which they were chosen. */
  onConfirm(bookIds: string[]): void
}

/**
 * "unsorted" holds the books that no topic lists, "elsewhere" those that other topics list but
 * this one does not.
 */
type Group = 'unsorted' | 'elsewhere'
/** A row without a book is the heading of its group. */
type Row = { group: Group; book?: Book }

export function AddMaterialsDialogHost({ open, ...props }: AddMaterialsDialogProps & { open: boolean }) {
  return (
    <Dialog open={open} onOpenChange={(isOpen) => isOpen || props.onCancel()}>
      <DialogContent className="max-h-[80dvh] max-w-135 overflow-hidden">
        <AddMaterialsDialog {...props} />
      </DialogContent>
    </Dialog>
  )
}

function AddMaterialsDialog({ topicRel, onCancel, onImport, onConfirm }: AddMaterialsDialogProps) {
  const { t } = useTranslation(['topics', 'materials'])
  const [typed, setTyped] = useState('')
  // Independent of the search: a chosen book that the filter hides stays chosen and is still
  // handed to `onConfirm`.
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const wanted = typed.trim().toLowerCase()
  const rows = useCandidateRows(topicRel, wanted)

  // Adds the id at the end or takes it out, in a new set so that React sees a change. With a and b
  // chosen, c gives a, b, c; toggling a twice then gives b, c, a, which is the order `onConfirm`
  // receives.
  const toggle = (bookId: string) => setSelected(selected.symmetricDifference(new Set([bookId])))
  // While an input method composes a word, its keys stop at the search field, so that handlers
  // further up do not act on an Escape or Enter meant for the word.
  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {t('addMaterials.title', { topic: shortened(titleOfRel(topicRel), TOPIC_TITLE_LENGTH) })}
        </DialogTitle>
        <DialogDescription>{t('addMaterials.description')}</DialogDescription>
      </DialogHeader>
      <SearchField
        label={t('addMaterials.search')}
        clearLabel={t('materials:filters.clearSearch')}
        value={typed}
        onValueChange={setTyped}
        onKeyDown={(event) => isComposing(event) && event.stopPropagation()}
        className="shrink-0"
      />
      <CandidateList rows={rows} search={wanted} selected={selected} onToggle={toggle} />
      <DialogFooter divided>
        <Button variant="ghost" disabled={!onImport} onClick={onImport} className="mr-auto -ml-3">
          <Plus />
          {t('addMaterials.importNew')}
        </Button>
        <Button variant="outline" onClick={onCancel}>
          {t('cancel')}
        </Button>
        <Button disabled={selected.size === 0} onClick={() => onConfirm([...selected])}>
          {t('addMaterials.add')}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * Works in two steps, so that typing repeats just the title filter and not the grouping of the
 * whole library.
 */
function useCandidateRows(topicRel: string, wanted: string): Row[] {
  const books = useBookStore((state) => state.books)
  const index = useWikiIndexStore((state) => state.index)
  const candidates = useMemo(() => {
    const topicsOf = topicRelsByBook(index)
    // Drops what this topic already lists, even if other topics list it too.
    const others = books.filter(({ id }) => !topicsOf.get(id)?.includes(topicRel))
    return Object.groupBy(others, ({ id }): Group => (topicsOf.has(id) ? 'elsewhere' : 'unsorted'))
  }, [books, index, topicRel])

  return useMemo(
    () =>
      (['unsorted', 'elsewhere'] as const).flatMap((group) => {
        // `Object.groupBy` makes no key for a group without books. An empty search matches every
        // title.
        const found = candidates[group]?.filter(({ title }) => title.toLowerCase().includes(wanted)) ?? []
        // A heading comes only with at least one book after it, and `CandidateList` relies on
        // that. Two unsorted matches and one elsewhere give five rows: heading, book, book,
        // heading, book.
        return found.length === 0 ? [] : [{ group }, ...found.map((book) => ({ group, book }))]
      }),
    [candidates, wanted],
  )
}

interface CandidateListProps {
  rows: readonly Row[]
  search: string
  selected: ReadonlySet<string>
  onToggle(bookId: string): void
}

/** Tab stops once in the list and the arrow keys move inside it, so that Tab reaches the buttons after the list. */
function CandidateList({ rows, search, selected, onToggle }: CandidateListProps) {
  const { t } = useTranslation('topics')
  const { scroller, onScroll, drawn, current, setCurrent } = useRowWindow(rows.length, search, ROW_PX)
  // `current` may rest on a heading, such as row 0, which has no checkbox; the row below it is
  // then a book.
  const tabStop = rows[current]?.book ? current : current + 1

  function handleKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    // Looks one row on, then two, to step over a heading. With headings at 0 and 3 and books at 1,
    // 2 and 4, Down goes from 2 to 4, while Up from 1 finds no book and stays.
    const next = [tabStop + step, tabStop + 2 * step].find((at) => rows[at]?.book) ?? tabStop
    // The new tab stop must be in the DOM before the query below, which would otherwise find the
    // checkbox of the old one.
    flushSync(() => setCurrent(next))
    scroller.current?.querySelector<HTMLElement>('input[tabindex="0"]')?.focus()
  }

  function draw(at: number) {
    const { group, book } = rows[at] ?? {}
    const place = { top: at * ROW_PX, height: ROW_PX }
    if (!book) {
      return (
        <h3 key={group} style={place} className="absolute flex items-center px-2 text-ink-3 text-small">
          {group === 'unsorted' ? t('unclassified') : t('addMaterials.inOtherTopic')}
        </h3>
      )
    }
    return (
      // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is an input
      <label
        key={book.id}
        title={book.title}
        style={place}
        className="absolute inset-x-0 flex items-center gap-2.5 rounded-control px-2 hover:bg-hover has-checked:bg-accent-soft"
      >
        <Checkbox
          aria-label={book.title}
          tabIndex={at === tabStop ? 0 : -1}
          checked={selected.has(book.id)}
          onCheckedChange={() => onToggle(book.id)}
          onFocus={() => setCurrent(at)}
          onKeyDown={handleKey}
        />
        <TypeTile kind={book.format} size="sm" />
        <span className="flex-1 truncate font-medium font-serif text-title">{book.title}</span>
        {group === 'elsewhere' && <span className="text-ink-3 text-small">{t('addMaterials.inOtherTopic')}</span>}
      </label>
    )
  }

  // The inner box is as tall as all rows together, so the scroll bar fits the whole list although
  // just the rows in `drawn` exist. The -1 keeps the scroller itself from being a tab stop.
  return (
    <div
      ref={scroller}
      onScroll={onScroll}
      tabIndex={-1}
      className="-mx-6 -mt-2 h-85 overflow-y-auto px-4 outline-none"
    >
      {rows.length === 0 ? (
        <p className="grid h-full place-items-center text-ink-3">{t('addMaterials.empty')}</p>
      ) : (
        <div className="relative mb-2" style={{ height: rows.length * ROW_PX }}>
          {drawn.map(draw)}
        </div>
      )}
    </div>
  )
}
