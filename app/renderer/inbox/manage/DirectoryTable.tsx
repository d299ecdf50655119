// The table of suggested feeds, each with a button to follow or unfollow it.

import { Check, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { FeedDirectoryEntry } from '../../feeds/directory/directoryTypes.ts'
import type { Feed, FeedFolder } from '../../feeds/feed.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Badge, Button, Chip, cn, Hint, Truncate } from '../../ui/index.ts'
import { FeedIcon } from '../FeedIcon.tsx'
import { folderName } from '../feedsMode.ts'
import type { RowSelection } from '../useRowSelection.ts'
import type { DirectoryRow } from './directoryRows.ts'
import { FolderPicker } from './FolderPicker.tsx'
import { followIntoFolder, followIntoNewFolder, unsubscribeWithUndo } from './feedActions.ts'
import { SelectableTable } from './SelectableTable.tsx'

/**
 * The head and the rows share these classes, which keeps the columns aligned, so change a width
 * here and not in a single cell. Source, category and description share the free space 6 to 3 to
 * 5. As the table narrows, the category goes first, below the 3xl container width, and the
 * description follows below 2xl. The width of the last column is added during rendering.
 */
const columns = {
  source: 'flex min-w-0 flex-6 items-center gap-1.5 pr-4',
  category: 'flex min-w-0 flex-3 pr-1 @max-3xl:hidden',
  description: 'min-w-0 flex-5 pr-4 @max-2xl:hidden',
  subscribe: 'flex shrink-0 items-center justify-end gap-1',
}

export interface DirectoryTableProps {
  /**
   * A row whose feed is set is already followed and shows its folder and a button to unfollow. A
   * row without one offers the button to follow.
   */
  rows: readonly DirectoryRow[]
  /** Changes with what filters the rows. The table is then shown from its top. */
  listKey: unknown
  /**
   * Used both to name the folder of a followed feed and as the choices for a new one.
   */
  folders: readonly FeedFolder[]
  /**
   * Holds the URLs of directory entries, because idOf below returns entry.url. Feed ids would not
   * work here, as an entry that is not followed has no feed.
   */
  selection: RowSelection
  /**
   * Shown in place of the rows when there are none.
   */
  empty: ReactNode
}

/**
 * Takes out the folders, which only the cells need, and hands the other props to SelectableTable
 * unchanged. The cells come from the render function at the end, which is given one row at a time.
 */
export function DirectoryTable({ folders, ...table }: DirectoryTableProps) {
  const { t } = useTranslation('feeds')
  // Only a feed that is followed needs room for its folder; otherwise the descriptions have it.
  const subscribeColumn = cn(columns.subscribe, table.rows.some(({ feed }) => feed) ? 'w-66 @max-3xl:w-48' : 'w-26')
  return (
    <SelectableTable
      {...table}
      label={t('discover.tableLabel')}
      idOf={({ entry }) => entry.url}
      titleOf={({ entry }) => entry.title}
      head={
        <>
          <th scope="col" className={columns.source}>
            <span className="pl-8.5">{t('discover.columns.source')}</span>
          </th>
          <th scope="col" className={columns.category}>
            {t('discover.columns.category')}
          </th>
          <th scope="col" className={columns.description}>
            {t('discover.columns.description')}
          </th>
          <th scope="col" className={subscribeColumn}>
            {t('discover.columns.subscribe')}
          </th>
        </>
      }
    >
      {({ entry, categoryTitle, categoryDesc, feed }) => (
        <>
          <td className={columns.source}>
            <FeedIcon feed={feed ?? { title: entry.title, iconDataUrl: null }} size={22} />
            <Truncate text={entry.title} className="ml-1.5 font-medium font-serif text-title" />
            {entry.tags?.map((tag) => (
              <Hint key={tag} text={t(`discover.tags.${tag}.hint`)}>
                <Badge variant="secondary">{t(`discover.tags.${tag}.label`)}</Badge>
              </Hint>
            ))}
          </td>
          <td className={columns.category}>
            <Chip variant="quiet">
              <Hint text={categoryDesc || categoryTitle}>
                <span className="truncate">{categoryTitle}</span>
              </Hint>
            </Chip>
          </td>
          <td className={columns.description}>
            <Truncate text={entry.desc} className="text-ink-3 text-small" />
          </td>
          <td className={subscribeColumn}>
            {feed ? (
              <SubscribedCell feed={feed} title={entry.title} folders={folders} />
            ) : (
              <SubscribeButton entry={entry} folders={folders} />
            )}
          </td>
        </>
      )}
    </SelectableTable>
  )
}

/**
 * Following always goes through the folder picker, so the button itself starts nothing. Picking an
 * existing folder follows the entry into it, and typing a new name goes to followIntoNewFolder.
 * The entry is wrapped in an array because both actions take a list, which the bulk bar of the
 * directory uses for several entries at once.
 */
function SubscribeButton({ entry, folders }: { entry: FeedDirectoryEntry; folders: readonly FeedFolder[] }) {
  const { t } = useTranslation('feeds')
  return (
    <FolderPicker
      folders={folders}
      hint={t('discover.pickFolder')}
      align="end"
      onPick={(folderId) => followIntoFolder([entry], folderId)}
      onCreate={(name) => followIntoNewFolder([entry], name)}
      trigger={
        <Button variant="outline" size="sm" aria-label={t('discover.subscribeAria', { title: entry.title })}>
          <Plus className="size-3.5" />
          {t('discover.subscribe')}
        </Button>
      }
    />
  )
}

/**
 * Takes the title of the directory entry rather than feed.title, so the button's accessible name
 * matches the name shown in the row even if the feed was renamed. The folder name is looked up on
 * each render from feed.folderId, so it follows a move or a renamed folder. Unfollowing starts on
 * the click, with no question asked first.
 */
function SubscribedCell({ feed, title, folders }: { feed: Feed; title: string; folders: readonly FeedFolder[] }) {
  const { t } = useTranslation('feeds')
  return (
    <>
      <Check className="size-3.5 shrink-0 text-ok" />
      <Truncate
        text={`${t('discover.subscribedPrefix')} ${folderName(feed.folderId, folders)}`}
        className="text-ink-2 text-small"
      />
      <Button
        variant="ghost"
        size="sm"
        aria-label={t('discover.unsubscribeAria', { title })}
        onClick={() => unsubscribeWithUndo([feed])}
      >
        {t('discover.unsubscribe')}
      </Button>
    </>
  )
}
