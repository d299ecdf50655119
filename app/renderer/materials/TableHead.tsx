// The names of the columns, with the box that selects every row and the order of the list.

import { ArrowDown, ArrowUp } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { Checkbox, cn, focusRing, Hint } from '../ui/index.ts'
import { columns } from './columns.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'

/**
 * Draws the sticky head of the table and holds no state of its own. The caller works out how much
 * is selected and passes it in with the action for the select-all box, while the order of the list
 * is read from the filter store and written back there. Loading and an empty list both arrive as
 * isEmpty, which disables the box but not the sort button.
 */
export interface TableHeadProps {
  isEmpty: boolean
  isAllSelected: boolean
  isSomeSelected: boolean
  onToggleAll: () => void
}

/**
 * With 3 of 10 rows ticked the box is indeterminate; with all 10 it is checked, and the second
 * condition keeps it from being indeterminate too. Ticked rows that the search hides still count
 * as some selected, so the box can be indeterminate with no tick in sight.
 */
export function TableHead({ isEmpty, isAllSelected, isSomeSelected, onToggleAll }: TableHeadProps) {
  const { t } = useTranslation('materials')
  const { sort, setSort } = useMaterialsFilterStore()
  // There are two orders, and the arrow, the hint, aria-sort and the next click all follow from
  // this one flag.
  const isNewestFirst = sort === 'newest'
  return (
    <thead className="sticky top-0 z-sticky block bg-paper">
      <tr className="flex h-9 items-center border-line border-b pr-disc-lane pl-gutter text-left text-ink-3 text-small *:font-normal">
        <th scope="col" className={cn(columns.select, 'flex')}>
          <Checkbox
            aria-label={t('page.selectAll')}
            checked={isAllSelected}
            indeterminate={isSomeSelected && !isAllSelected}
            disabled={isEmpty}
            onCheckedChange={onToggleAll}
          />
        </th>
        <td className={columns.tile} />
        <th scope="col" className={columns.title}>
          {t('page.colTitle')}
        </th>
        <th scope="col" className={columns.topic}>
          {t('page.colTopic')}
        </th>
        <th
          scope="col"
          aria-sort={isNewestFirst ? 'descending' : 'ascending'}
          className={cn(columns.added, 'flex justify-end')}
        >
          <Hint text={isNewestFirst ? t('page.sortNewestToggle') : t('page.sortOldestToggle')}>
            <button
              type="button"
              onClick={() => setSort(isNewestFirst ? 'oldest' : 'newest')}
              className={cn(
                'flex shrink-0 cursor-default items-center gap-1 rounded-badge text-ink transition-colors duration-120 hover:text-primary',
                focusRing,
              )}
            >
              {t('page.sortByAdded')}
              {isNewestFirst ? <ArrowDown className="size-3" /> : <ArrowUp className="size-3" />}
            </button>
          </Hint>
        </th>
        <td className={columns.actions} />
      </tr>
    </thead>
  )
}
