// The topics as a table, with a filter by status that lasts while the table is shown.

import { ArrowDown, ArrowUp, ArrowUpRight, ListFilter } from 'lucide-react'
import { memo, useState } from 'react'
import { StatusInMenu, TopicStatusSubmenu } from '../../../filing/TopicMenus.tsx'
import { TopicStatusRing } from '../../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import {
  Button,
  buttonVariants,
  cn,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  focusRing,
} from '../../../ui/index.ts'
import { formatRelativeEdited } from '../../../wiki/pages/pageDates.ts'
import { TOPIC_STATUS_LABELS, TOPIC_STATUS_ORDER } from '../../../wiki/topics/topicStatus.ts'
import type { TopicStatus, WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import type { TopicsDisplayPrefs } from '../topicsDisplay.ts'
import { GroupCheckbox, MenuButton, NoTopics, REVEALED, TopicActionsButton, TopicCheckbox } from './controls.tsx'
import { InlineTitle } from './InlineTitle.tsx'
import { type TopicCardProps, TopicList, type TopicsView } from './TopicList.tsx'
import { TopicsScroller } from './TopicsScroller.tsx'

const columns = {
  select: 'flex h-full w-7 shrink-0',
  name: 'flex min-w-0 flex-1 items-center gap-3 pr-5',
  status: 'flex w-45 shrink-0 @max-4xl:w-32',
  edited: 'flex w-37.5 shrink-0 items-center justify-between @max-4xl:w-28 @max-xl:w-7',
}
const headButton = cn(
  'flex items-center gap-1 rounded-badge transition-colors duration-120 hover:text-primary',
  focusRing,
)
const statusButton = cn(buttonVariants({ variant: 'ghost', size: 'sm' }), '-ml-2.75')

type Sort = TopicsDisplayPrefs['sort']

interface TopicTableProps {
  topics: readonly WikiPageEntry[]
  view: TopicsView
  sort: Sort
  onSort(sort: Sort): void
}

/**
 * Does not sort: the rows keep the order of `topics`, and `sort` only decides which heading gets
 * the arrow and `aria-sort`. A click on a heading reports the wanted order through `onSort`.
 * Clicking the active heading asks for the same order again, as there is no reversed one.
 */
export function TopicTable({ topics, view, sort, onSort }: TopicTableProps) {
  const { t } = useTranslation('topics')
  // Holds the statuses that are filtered out, so an empty list means no filter. It also tells two
  // empty tables apart: with a filter set, the message offers to show all; without one, NoTopics
  // is shown.
  const [hidden, setHidden] = useState<readonly TopicStatus[]>([])
  // The checkbox in the head gets these rows, not `topics`, so it counts and selects only what
  // passes the filter. With 10 topics of which 4 are filtered out, it is checked once the other 6
  // are selected. Filtering leaves the selection as it is: a selected topic stays selected when
  // its row disappears.
  const rows = topics.filter(({ status }) => !hidden.includes(status))
  return (
    <TopicsScroller query={view.query}>
      <table aria-label={t('table.label')} className="@container block select-none">
        <thead className="sticky top-0 z-sticky block bg-paper">
          <tr className="group/row flex h-9 items-center border-line border-b pr-disc-lane pl-gutter text-left text-ink-3 text-small *:font-normal">
            <th scope="col" className={columns.select}>
              <GroupCheckbox label={t('table.selectAll')} topics={rows} view={view} className="flex-1 opacity-100" />
            </th>
            <th scope="col" aria-sort={sort === 'name' ? 'ascending' : undefined} className={columns.name}>
              <button
                type="button"
                onClick={() => onSort('name')}
                className={cn(headButton, sort === 'name' && 'text-ink')}
              >
                {t('newTopicDialog.nameLabel')}
                {sort === 'name' && <ArrowUp className="size-3" />}
              </button>
            </th>
            <th scope="col" className={columns.status}>
              <StatusFilter hidden={hidden} onChange={setHidden} />
            </th>
            <th scope="col" aria-sort={sort === 'recent' ? 'descending' : undefined} className={columns.edited}>
              <button
                type="button"
                onClick={() => onSort('recent')}
                className={cn(headButton, '@max-xl:hidden', sort === 'recent' && 'text-ink')}
              >
                {t('display.sortRecent')}
                {sort === 'recent' && <ArrowDown className="size-3" />}
              </button>
            </th>
          </tr>
        </thead>
        <TopicList
          topics={rows}
          view={view}
          Card={TopicTableRow}
          cells="rows"
          className="block not-empty:pb-24"
          cellClassName="group/row flex h-11 items-center border-hover border-b pr-disc-lane pl-gutter transition-colors duration-120 not-data-selected:hover:bg-wash data-selected:bg-accent-soft"
        />
      </table>
      {rows.length === 0 && (
        <div className="flex flex-col items-center gap-1 py-16">
          {hidden.length === 0 ? (
            <NoTopics searching={view.searching} />
          ) : (
            <>
              <p className="text-ink-3 text-small">{t('table.noFilterMatch')}</p>
              <Button variant="link" size="sm" onClick={() => setHidden([])}>
                {t('table.showAll')}
              </Button>
            </>
          )}
        </div>
      )}
    </TopicsScroller>
  )
}

/**
 * Works on the list of hidden statuses, so a tick means that the status is absent from it. Ticking
 * removes the status and unticking appends it, each time in a new list. All statuses can be
 * unticked; the table is then empty and has its own button to show all.
 */
function StatusFilter({ hidden, onChange }: { hidden: readonly TopicStatus[]; onChange(hidden: TopicStatus[]): void }) {
  const { t } = useTranslation('topics')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger className={cn(headButton, hidden.length > 0 && 'text-primary')}>
        {t('menu.status')}
        <ListFilter className="size-3" />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        {TOPIC_STATUS_ORDER.map((status) => (
          <DropdownMenuCheckboxItem
            key={status}
            checked={!hidden.includes(status)}
            onCheckedChange={(isOn) =>
              onChange(isOn ? hidden.filter((other) => other !== status) : [...hidden, status])
            }
          >
            <StatusInMenu status={status} />
          </DropdownMenuCheckboxItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem onClick={() => onChange([])}>{t('table.showAll')}</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Draws only the cells: the `tr` around them, with its clicks and its selection marks, comes from
 * TopicList.
 */
const TopicTableRow = memo(function TopicTableRow(props: TopicCardProps) {
  const { page, handlers } = props
  const { t } = useTranslation('topics')
  // Shared by the two forms of the status button. While topics are being selected, it is a plain
  // button without `data-select-ignore`, so TopicList catches the click and passes it on as a
  // selection. MenuButton carries that attribute, so otherwise a click is left to the menu and
  // does not open the topic.
  const status = {
    'aria-label': t('table.statusFor', { title: page.title }),
    className: statusButton,
    children: (
      <>
        <TopicStatusRing status={page.status} className="size-3.5" />
        {TOPIC_STATUS_LABELS[page.status]}
      </>
    ),
  }
  return (
    <>
      <td className={columns.select}>
        <TopicCheckbox {...props} className="flex-1" />
      </td>
      <td className={columns.name}>
        <InlineTitle {...props} lines={1} />
        {!props.isEditing && <TopicOpenButton title={page.title} onOpen={() => handlers.onOpen(page)} />}
      </td>
      <td className={columns.status}>
        {props.isSelecting ? (
          <button type="button" {...status} />
        ) : (
          <MenuButton
            {...status}
            menu={
              <DropdownMenuContent>
                <TopicStatusSubmenu
                  label={t('menu.status')}
                  status={page.status}
                  onSetStatus={(chosen) => handlers.onSetStatus(page, chosen)}
                />
              </DropdownMenuContent>
            }
          />
        )}
      </td>
      <td className={columns.edited}>
        <span className="truncate text-ink-3 text-small tabular-nums @max-xl:hidden">
          {formatRelativeEdited(page.mtimeMs) ?? '—'}
        </span>
        <TopicActionsButton {...props} />
      </td>
    </>
  )
})

/**
 * `data-select-ignore` makes TopicList leave the click alone. Without it, the list would open the
 * topic a second time, or select it instead while others are selected. The rows of the table have
 * no tab stop of their own, so TopicsScroller looks for `data-opens-topic` to find what to focus
 * in a row.
 */
function TopicOpenButton({ title, onOpen }: { title: string; onOpen(): void }) {
  const { t } = useTranslation('topics')
  return (
    <button
      type="button"
      data-select-ignore
      data-opens-topic
      aria-label={t('inlineTitle.openNamed', { title })}
      onClick={onOpen}
      className={cn(buttonVariants({ variant: 'outline', size: 'sm' }), REVEALED, 'h-6 gap-1 px-2')}
    >
      {t('open')}
      <ArrowUpRight className="size-3" />
    </button>
  )
}
