// The rows of a topic's listing. A row and its node on the small map light up together.

import { BookOpen, FolderMinus, FolderPlus, Maximize2, Trash2 } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { shallow } from 'zustand/shallow'
import { useTranslation } from '../../../i18n/index.ts'
import type { Book } from '../../../library/book.ts'
import { useMapHoverStore } from '../../../map/useMapHoverStore.ts'
import {
  cn,
  DropdownMenuItem,
  DropdownMenuSeparator,
  focusRingInside,
  type TileKind,
  TypeTile,
} from '../../../ui/index.ts'
import { REVIEW_DOT_CLASSES } from '../../../wiki/pages/pageTypeStyles.ts'
import { bookTabRel } from '../../../wiki/tabs/tabsState.ts'
import { useWikiIndexStore } from '../../../wiki/useWikiIndexStore.ts'
import type { MoveTarget } from '../moveTargets.ts'
import { DrawerRowMenu } from './DrawerRowMenu.tsx'
import type { DrawerRow } from './topicDrawerListing.ts'

/**
 * What a row can ask for. Rows compare this object by identity in `showsTheSame`, so the owner has
 * to pass the same object again for unchanged rows to be skipped.
 */
export interface RowActions {
  topicRel: string
  /** Takes a page's path or a `bookTabRel`. */
  onOpenPage(rel: string): void
  onOpenTopic(rel: string): void
  onOpenMaterialFullScreen(bookId: string): void
  onAddBook(bookId: string): void
  onRemoveBook(bookId: string): void
  onMoveBook(bookId: string, target: MoveTarget): void
  onDeleteBook(book: Book): void
  onMovePage(rel: string, target: MoveTarget): void
  onDeletePage(rel: string): void
}

interface RowProps {
  row: DrawerRow
  actions: RowActions
}

/** Props that mark the row while its node on the map is hovered, and that report when the row is. */
export function useNodeHover(id: string | null) {
  // The selector yields a boolean, so a move of the pointer redraws just the rows that gain or
  // lose the mark. Without the null check, a row without an id would light up whenever nothing is
  // hovered.
  const isHovered = useMapHoverStore((hover) => id !== null && hover.id === id)
  return {
    'data-hovered': isHovered || undefined,
    onPointerEnter: () => useMapHoverStore.getState().set(id),
    onPointerLeave() {
      const hover = useMapHoverStore.getState()
      // Clears the hover only if it still belongs to this row. If another row or a node of the map
      // has set its own id in the meantime, that one stays lit.
      if (hover.id === id) hover.set(null)
    },
  }
}

interface SourceRowProps extends RowProps {
  /** Undefined when the source is not in the library. */
  book: Book | undefined
  /** A source of another topic ("elsewhere") has no menu: it is moved and removed on that topic's page. */
  filed: 'here' | 'elsewhere' | 'nowhere'
}

/** Compares rows by value, since every change of the wiki creates all rows again, nearly all of them unchanged. */
function showsTheSame({ row: a, ...before }: RowProps, { row: b, ...now }: RowProps): boolean {
  // Satellites are blanked on both sides because they are lists built anew, which would make equal
  // rows look different. The row does not draw them: the listing renders them as page rows of
  // their own. Two rows with the same title and label but separate empty lists thus count as
  // equal, while a new `actions` object or another book does not.
  return shallow(before, now) && shallow({ ...a, satellites: null }, { ...b, satellites: null })
}

/**
 * Draws a source, which may be missing from the library. In that case the row cannot be pressed,
 * but the menu of a source filed here still works, so that it can be taken out of the topic or
 * moved.
 */
export const SourceRow = memo(function SourceRow({ row, book, filed, actions }: SourceRowProps) {
  const { t } = useTranslation('map')
  // The row type is shared with pages, so the id is optional. The listing sends only rows that
  // have one here; the default serves the type checker.
  const { title, bookId = '' } = row
  const open = () => actions.onOpenPage(bookTabRel(bookId))

  // A function, because `DrawerRowMenu` creates the move entry and hands it in. The entry is
  // placed only for a source filed here. Since "elsewhere" has no menu, the other branch serves
  // sources filed nowhere, which can be added to the topic.
  const items = (moveItem: ReactNode) => (
    <>
      <DropdownMenuItem disabled={!book} onClick={open}>
        <BookOpen />
        {t('drawer.openSource')}
      </DropdownMenuItem>
      <DropdownMenuItem disabled={!book} onClick={() => actions.onOpenMaterialFullScreen(bookId)}>
        <Maximize2 />
        {t('drawer.readFullScreen')}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      {filed === 'here' ? (
        <>
          <DropdownMenuItem onClick={() => actions.onRemoveBook(bookId)}>
            <FolderMinus />
            {t('drawer.removeFromTopic')}
          </DropdownMenuItem>
          {moveItem}
        </>
      ) : (
        <DropdownMenuItem disabled={!book} onClick={() => actions.onAddBook(bookId)}>
          <FolderPlus />
          {t('drawer.addToTopic')}
        </DropdownMenuItem>
      )}
      {book && <DeleteItem onDelete={() => actions.onDeleteBook(book)} />}
    </>
  )
  // Without a book, `book && open` is undefined, which disables the row's button, and the tile
  // falls back to an article.
  return (
    <Row row={row} kind={book?.format ?? 'article'} name={t('drawer.source', { title })} onOpen={book && open}>
      {filed !== 'elsewhere' && (
        <DrawerRowMenu
          label={t('drawer.sourceActions', { title })}
          topicRel={actions.topicRel}
          onMove={(target) => actions.onMoveBook(bookId, target)}
        >
          {items}
        </DrawerRowMenu>
      )}
    </Row>
  )
}, showsTheSame)

/**
 * `indent` is for an excerpt below its source. `hasMenu` is set for the topic's own pages and left
 * out for excerpts and for pages of other topics, which can then only be opened.
 */
interface PageRowProps extends RowProps {
  indent?: boolean
  hasMenu?: boolean
}

export const PageRow = memo(function PageRow({ row, actions, indent, hasMenu }: PageRowProps) {
  const { t } = useTranslation(['map', 'page'])
  const { type, title, rel = '' } = row
  // This subscription works past `memo`: the dot changes with the page's review state even when
  // the props stay the same.
  const awaitsReview = useWikiIndexStore(({ reviewStates }) => reviewStates.get(rel) === 'dirty')
  const dot = awaitsReview && (
    <span role="img" aria-label={t('page:review.pending')} className={REVIEW_DOT_CLASSES.dirty} />
  )
  // Tiles have a single kind for `book` and `question` rows; other types are used as they are.
  const kind = type === 'book' || type === 'question' ? 'topic' : type
  return (
    <Row row={row} kind={kind} indent={indent} mark={dot} onOpen={() => actions.onOpenPage(rel)}>
      {hasMenu && (
        <DrawerRowMenu
          label={t('drawer.actionsFor', { title })}
          topicRel={actions.topicRel}
          onMove={(target) => actions.onMovePage(rel, target)}
        >
          {(moveItem) => (
            <>
              {moveItem}
              <DeleteItem onDelete={() => actions.onDeletePage(rel)} />
            </>
          )}
        </DrawerRowMenu>
      )}
    </Row>
  )
}, showsTheSame)

/**
 * Brings its own separator, so that a menu without this entry, as for a source with no book, does
 * not end in a stray line.
 */
function DeleteItem({ onDelete }: { onDelete(): void }) {
  const { t } = useTranslation('map')
  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuItem variant="destructive" onClick={onDelete}>
        <Trash2 />
        {t('drawer.delete')}
      </DropdownMenuItem>
    </>
  )
}

interface RowFrameProps {
  row: DrawerRow
  kind: TileKind
  /** The accessible name, if it differs from the row's text. */
  name?: string
  indent?: boolean | undefined
  mark?: ReactNode
  /**
   * Undefined disables the button, while the menu beside it stays usable.
   */
  onOpen: (() => void) | undefined
  /** The menu. */
  children: ReactNode
}

/**
 * The frame of both kinds of row. The menu's button is a sibling of the row's button, since HTML
 * allows no button inside another; it is positioned against the `li` and lies over the space kept
 * by `pr-9`. Hover handlers and background sit on the `li`, so they cover both buttons. The height
 * comes from `--row-height`, which the listing sets, and `content-visibility` lets the browser
 * skip rows outside the view.
 */
function Row({ row, kind, name, indent, mark, onOpen, children }: RowFrameProps) {
  return (
    <li
      {...useNodeHover(row.id)}
      className={cn(
        'group/row relative flex h-(--row-height) items-center rounded-menu transition-colors duration-120 [content-visibility:auto]',
        'hover:bg-hover has-aria-expanded:bg-hover data-hovered:bg-hover',
        row.current && 'before:absolute before:left-0 before:h-4.5 before:w-0.75 before:rounded-full before:bg-accent',
      )}
    >
      <button
        type="button"
        title={row.title}
        aria-label={name}
        aria-current={row.current ? 'page' : undefined}
        disabled={!onOpen}
        onClick={onOpen}
        className={cn(
          'flex size-full min-w-0 cursor-default items-center gap-2.5 rounded-menu pr-9 text-left text-ink disabled:text-ink-4',
          indent ? 'pl-10' : 'pl-2',
          focusRingInside,
        )}
      >
        <TypeTile kind={kind} size="sm" />
        <span className={cn('flex-1 truncate font-serif text-title', row.current ? 'font-semibold' : 'font-medium')}>
          {row.title}
        </span>
        {mark}
        <span className="shrink-0 font-sans text-ink-3 text-small">{row.label}</span>
      </button>
      {children}
    </li>
  )
}
