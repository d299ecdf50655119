// The chip that narrows the stream to some feeds, chosen one by one or a folder at a time.

import { ChevronRight, Rss } from 'lucide-react'
import { useState } from 'react'
import type { Feed } from '../../feeds/feed.ts'
import type { FeedGroup } from '../../feeds/scope.ts'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { Button, cn } from '../../ui/index.ts'
import { FeedIcon } from '../FeedIcon.tsx'
import { FilterChip, fewBadges, OptionList, OptionRow, toggled } from './FilterChip.tsx'

/**
 * The choice is one flat list of feed ids, also when folders are shown. The filter, its folders
 * and its single rows all take it in this form, so it can be handed down whole.
 */
interface FeedChoice {
  selected: readonly string[]
  onChange(feedIds: string[]): void
}

export interface FeedFilterProps extends FeedChoice {
  groups: readonly FeedGroup[]
  /** Lists the feeds by folder rather than as one list. */
  grouped: boolean
}

export function FeedFilter({ groups, grouped, ...choice }: FeedFilterProps) {
  const { t } = useTranslation('feeds')
  const { selected, onChange } = choice
  return (
    <FilterChip
      icon={<Rss />}
      label={t('filter.feed')}
      badges={feedFilterBadges(selected, groups)}
      className="max-h-[min(--spacing(90),var(--available-height))] w-68"
    >
      <OptionList onClear={selected.length > 0 ? () => onChange([]) : undefined}>
        {grouped
          ? groups.map((group) => <FeedFolderOptions key={group.folderId ?? 'unfiled'} group={group} {...choice} />)
          : groups.flatMap(({ feeds }) =>
              feeds.map((feed) => <FeedFilterOption key={feed.id} feed={feed} {...choice} />),
            )}
      </OptionList>
    </FilterChip>
  )
}

/** Names a folder instead of its feeds when all of these are chosen. */
export function feedFilterBadges(selected: readonly string[], groups: readonly FeedGroup[]): readonly string[] {
  // A folder without feeds would pass `every`, so its length is checked first; otherwise its name
  // would be a badge with nothing chosen.
  const whole = groups.filter(({ feeds }) => feeds.length > 0 && feeds.every(({ id }) => selected.includes(id)))
  const others = groups.filter((group) => !whole.includes(group)).flatMap(({ feeds }) => feeds)
  // Keeps the order of the choice. An id whose folder is already named, or that is in no group,
  // gives no badge. With folders A (1, 2) and B (3, 4) and the choice 3, 1, 2, the badges are A
  // and the title of 3.
  const titles = selected.flatMap((feedId) => others.find(({ id }) => id === feedId)?.title ?? [])
  // Folders and single feeds count alike here: three names or more become the one text for many.
  return fewBadges([...whole.map(({ name }) => name), ...titles], i18n.t('feeds:filter.multipleFeeds'))
}

/**
 * A folder's tick isn't stored but worked out from the chosen ids. With the feeds 1 and 2 and the
 * choice 2, 5, only 1 is missing, so the box is partial. A click appends just the missing ids,
 * giving 2, 5, 1 without a duplicate. The next click removes 1 and 2 and leaves 5, which belongs
 * to another folder.
 */
function FeedFolderOptions({ group: { name, feeds }, ...choice }: FeedChoice & { group: FeedGroup }) {
  const { t } = useTranslation('feeds')
  const { selected, onChange } = choice
  const feedIds = feeds.map(({ id }) => id)
  const missing = feedIds.filter((id) => !selected.includes(id))
  const isWhole = missing.length === 0
  const isPartial = !isWhole && missing.length < feedIds.length
  // Only the first render looks at the choice: a partly chosen folder starts unfolded to show
  // which feeds are ticked. Later ticks don't fold or unfold it.
  const [isExpanded, setIsExpanded] = useState(isPartial)
  return (
    <fieldset aria-label={name} className="min-w-0">
      <div className="flex items-center">
        <OptionRow
          label={name}
          checked={isWhole}
          indeterminate={isPartial}
          onToggle={() =>
            onChange(isWhole ? selected.filter((id) => !feedIds.includes(id)) : [...selected, ...missing])
          }
          className="flex-1"
        />
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={t(isExpanded ? 'filter.collapseFolder' : 'filter.expandFolder', { name })}
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
          className="focus-visible:-outline-offset-2 aria-expanded:not-hover:bg-transparent"
        >
          <ChevronRight className={cn('size-3.5 transition-transform duration-120', isExpanded && 'rotate-90')} />
        </Button>
      </div>
      {isExpanded && feeds.map((feed) => <FeedFilterOption key={feed.id} feed={feed} className="pl-8" {...choice} />)}
    </fieldset>
  )
}

/**
 * `toggled` returns a new array, so the selection that was passed in is never changed in place.
 */
function FeedFilterOption({ feed, selected, onChange, className }: FeedChoice & { feed: Feed; className?: string }) {
  return (
    <OptionRow
      label={feed.title}
      mark={<FeedIcon feed={feed} />}
      checked={selected.includes(feed.id)}
      onToggle={() => onChange(toggled(selected, feed.id))}
      className={className}
    />
  )
}
