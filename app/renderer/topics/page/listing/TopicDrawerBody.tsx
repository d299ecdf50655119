// The listing below a topic's small map, in the drawer or on the topic's own page: the topic's sources and pages, then
// the pages and sources of other topics that they link to.

import { ChevronDown, Folder, FolderPlus, Import } from 'lucide-react'
import { Fragment, memo, type ReactNode, useDeferredValue, useMemo } from 'react'
import { type NewPageActions, NewPageMenu } from '../../../filing/NewPageMenu.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import { booksById } from '../../../library/book.ts'
import { useBookStore } from '../../../library/useBookStore.ts'
import { Button, cn, focusRingInside, IconButton } from '../../../ui/index.ts'
import { keepFocusAmongRows } from '../../../widgets/keepFocusAmongRows.ts'
import { titleOfRel } from '../../../wiki/paths.ts'
import { pageNodeId, type RelationMap } from '../../../wiki/relationMap.ts'
import { isSourceTabRel } from '../../../wiki/tabs/tabsState.ts'
import { useWikiIndexStore } from '../../../wiki/useWikiIndexStore.ts'
import { PageRow, type RowActions, SourceRow, useNodeHover } from './DrawerRows.tsx'
import { type BooksById, type LinkedGroup, topicDrawerListing } from './topicDrawerListing.ts'

/**
 * The actions of the rows plus those of the buttons above them. `index` is left out of `newPage`
 * because `NewPageDropdown` reads it from the store; inside, it would force a new object, and a
 * redraw of the rows, at each change of the wiki.
 */
export interface ListingActions extends RowActions {
  onAddExisting(): void
  onImport: (() => void) | undefined
  newPage: Omit<NewPageActions, 'index'>
}

interface TopicDrawerBodyProps {
  /**
   * The same relations that the map draws; the rows and groups are derived from them.
   */
  graph: RelationMap
  focusedRel: string | null
  /** True on the topic's own page, where rows are higher and buttons have texts. */
  home: boolean
  actions: ListingActions
}

/** How many rows are drawn at first. The rest lies below the window's edge, and is drawn right after. */
const FIRST_ROWS = 30

/**
 * Shares the rows' height variable, and `data-hovered` is the attribute that `useNodeHover` sets,
 * so headings light up like rows.
 */
const HEADING_CLASS = 'flex h-(--row-height) min-w-0 items-center gap-2.5 rounded-menu px-2 data-hovered:bg-hover'

/**
 * Turns the graph into two parts: `members`, the topic's own sources and pages, and `linked`,
 * groups from outside it. Being memoized, it is skipped while graph, focus and actions are the
 * same objects, so the parent should not build new actions on each render.
 */
export const TopicDrawerBody = memo(function TopicDrawerBody(props: TopicDrawerBodyProps) {
  const { graph, focusedRel, home, actions } = props
  const { t } = useTranslation('map')
  const books = useBookStore((state) => booksById(state.books))
  const title = titleOfRel(actions.topicRel)
  const topicId = pageNodeId(actions.topicRel)
  // Only a page can be the focus of the listing. With no open tab, or with a source in the tab,
  // the id is null.
  const focusId = focusedRel === null || isSourceTabRel(focusedRel) ? null : pageNodeId(focusedRel)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels follow the language
  const { members, linked } = useMemo(
    () => topicDrawerListing(graph, topicId, focusId, books),
    [graph, topicId, focusId, books, t],
  )
  // The deferred value starts as false, and React then renders again in the background with true.
  // With 200 members, 30 are drawn first and the rest follow; with 12, or none, the second
  // condition holds at once. Being a boolean, it stays true when one filled list replaces another,
  // so later changes do not shorten the list again.
  const isWhole = useDeferredValue(members.length > 0, false) || members.length <= FIRST_ROWS

  // The limit counts members, not drawn rows: 30 sources with two excerpts each make 90 rows.
  // Linked groups wait for the whole list, or they would appear right below the first rows and
  // then be pushed down. A row without `bookId` is a page; a source is followed by its satellites,
  // indented and without a menu.
  return (
    <div
      ref={keepFocusAmongRows}
      className={cn('flex flex-col gap-4 text-ui', home ? '-mx-2 [--row-height:44px]' : '[--row-height:36px]')}
    >
      <section aria-label={t('drawer.thisTopicCaption', { title })}>
        <div className="mb-1 flex flex-wrap items-center justify-end gap-x-1 border-line border-b pb-1">
          <OwnHeading topicId={topicId} title={title} />
          {home ? <HomeButtons actions={actions} /> : <DrawerButtons actions={actions} />}
        </div>
        <ul>
          {(isWhole ? members : members.slice(0, FIRST_ROWS)).map((row) =>
            row.bookId === undefined ? (
              <PageRow key={row.id} row={row} actions={actions} hasMenu />
            ) : (
              <Fragment key={row.id}>
                <SourceRow row={row} book={books.get(row.bookId)} filed="here" actions={actions} />
                {row.satellites.map((excerpt) => (
                  <PageRow key={excerpt.id} row={excerpt} actions={actions} indent />
                ))}
              </Fragment>
            ),
          )}
        </ul>
      </section>
      {isWhole &&
        linked.map((group) => <LinkedTopicGroup key={group.topicId} group={group} books={books} actions={actions} />)}
    </div>
  )
})

/**
 * Subscribes to the hover here, so that pointing at the topic's node redraws the heading and not
 * the whole listing.
 */
function OwnHeading({ topicId, title }: { topicId: string; title: string }) {
  const { t } = useTranslation('map')
  return (
    <h3 {...useNodeHover(topicId)} title={title} className={cn(HEADING_CLASS, 'flex-1 basis-40')}>
      <TopicCaption title={title}>{t('drawer.thisTopic')}</TopicCaption>
    </h3>
  )
}

/**
 * Buttons with texts for the topic's own page, which also offers new pages. Import is disabled
 * while `onImport` is undefined.
 */
function HomeButtons({ actions }: { actions: ListingActions }) {
  const { t } = useTranslation('map')
  return (
    <div className="flex gap-1 pr-1">
      <NewPageDropdown actions={actions.newPage} />
      <Button variant="ghost" size="sm" onClick={actions.onAddExisting}>
        {t('drawer.addSources')}
      </Button>
      <Button variant="ghost" size="sm" disabled={!actions.onImport} onClick={actions.onImport}>
        {t('drawer.import')}
      </Button>
    </div>
  )
}

/**
 * The narrow variant: icons that carry their text as a label, and no menu for new pages.
 */
function DrawerButtons({ actions }: { actions: ListingActions }) {
  const { t } = useTranslation('map')
  return (
    <div className="flex pr-1">
      <IconButton size="sm" label={t('drawer.addSources')} onClick={actions.onAddExisting}>
        <FolderPlus />
      </IconButton>
      <IconButton size="sm" label={t('drawer.import')} disabled={!actions.onImport} onClick={actions.onImport}>
        <Import />
      </IconButton>
    </div>
  )
}

function NewPageDropdown({ actions }: { actions: ListingActions['newPage'] }) {
  const { t } = useTranslation('map')
  // Read at this level, so that a change of the index redraws this menu and leaves the listing's
  // other parts to their own props.
  const index = useWikiIndexStore((state) => state.index)
  return (
    <NewPageMenu
      align="end"
      className="min-w-50"
      actions={{ ...actions, index }}
      trigger={
        <Button variant="outline" size="sm">
          {t('drawer.newPage')}
          <ChevronDown className="size-3.5" />
        </Button>
      }
    />
  )
}

/**
 * A group from outside the topic. With a `rel`, its heading is a button that opens that topic;
 * without one, it is plain text. Its pages get no menu, and satellites of its sources are not
 * drawn.
 */
function LinkedTopicGroup({ group, books, actions }: { group: LinkedGroup; books: BooksById; actions: RowActions }) {
  const { t } = useTranslation('map')
  // A null `topicId` stands for sources that no topic holds: they are passed on as "nowhere" and
  // so get a menu with an entry to add them. With an id they are "elsewhere" and get none.
  const { topicId, title, rel, cited, rows } = group
  // Called for a plain heading too, which does not use the result, because hooks must run in the
  // same order on each render.
  const hover = useNodeHover(topicId)
  return (
    <section aria-label={title}>
      <div className="mb-1 border-line border-b pb-1">
        {rel === undefined ? (
          <h3 className={cn(HEADING_CLASS, 'font-semibold text-ink-3 text-small')}>{title}</h3>
        ) : (
          <button
            {...hover}
            type="button"
            title={t('drawer.openTopic', { title })}
            onClick={() => actions.onOpenTopic(rel)}
            className={cn(HEADING_CLASS, 'w-full cursor-default', focusRingInside)}
          >
            <TopicCaption title={title} isOutlined={cited}>
              {cited && t('drawer.cited')}
            </TopicCaption>
          </button>
        )}
      </div>
      <ul>
        {rows.map((row) =>
          row.bookId === undefined ? (
            <PageRow key={row.id} row={row} actions={actions} />
          ) : (
            <SourceRow
              key={row.id}
              row={row}
              book={books.get(row.bookId)}
              filed={topicId === null ? 'nowhere' : 'elsewhere'}
              actions={actions}
            />
          ),
        )}
      </ul>
    </section>
  )
}

/**
 * Returns a fragment, so that the three spans become direct items of the heading's flex row. The
 * title is the part that is cut off when space runs out; icon and caption keep their size. The
 * outline marks a cited topic.
 */
function TopicCaption({ title, isOutlined, children }: { title: string; isOutlined?: boolean; children: ReactNode }) {
  return (
    <>
      <span
        className={cn('grid size-5.5 shrink-0 place-items-center rounded-control text-warn', isOutlined && 'border')}
      >
        <Folder className="size-4" />
      </span>
      <span className="truncate font-semibold font-serif text-title">{title}</span>
      <span className="shrink-0 font-normal text-ink-3 text-small">{children}</span>
    </>
  )
}
