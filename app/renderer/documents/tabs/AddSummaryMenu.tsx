// The "+" at the end of a topic's tabs: starts a new page, or opens one of the topic's own.

import { Check, Plus } from 'lucide-react'
import { type NewPageActions, NewPageMenu } from '../../filing/NewPageMenu.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'
import {
  cn,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  IconButton,
} from '../../ui/index.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'

/**
 * The classes of a button in the strip: 24 px, level with the tabs' labels, and with a hover that shows on the strip's
 * grey.
 */
export const STRIP_BUTTON_CLASS = 'mb-0.75 size-6 not-data-disabled:hover:bg-press aria-expanded:bg-press'

/**
 * `index` is left out because AddSummaryMenu adds it from its own prop; the remaining fields pass
 * straight through to NewPageMenu.
 */
export interface AddMenuModel extends Omit<NewPageActions, 'index'> {
  /**
   * This list and the next two each become a group of the menu, in the order given here. Nothing
   * sorts or filters them on the way.
   */
  outputs: readonly WikiPageEntry[]
  concepts: readonly WikiPageEntry[]
  entities: readonly WikiPageEntry[]
  /**
   * Decides only which entries show a check mark. An entry that is already open stays clickable
   * and calls `onOpen` like the others.
   */
  openRels: ReadonlySet<string>
  onOpen(rel: string): void
}

/**
 * The groups are children of NewPageMenu, which gets the new-page actions separately. A topic with
 * no pages of its own therefore adds no groups to it.
 */
export function AddSummaryMenu({ addMenu, index }: { addMenu: AddMenuModel; index: WikiIndex }) {
  const { t } = useTranslation('page')
  return (
    <NewPageMenu
      actions={{ ...addMenu, index }}
      className="min-w-60 max-w-90"
      trigger={
        <IconButton label={t('tabs.addSummary')} className={STRIP_BUTTON_CLASS}>
          <Plus />
        </IconButton>
      }
    >
      <PageGroup label={t('tabs.groupSummaries')} pages={addMenu.outputs} addMenu={addMenu} />
      <PageGroup label={t('tabs.groupConcepts')} pages={addMenu.concepts} addMenu={addMenu} />
      <PageGroup label={t('tabs.groupEntities')} pages={addMenu.entities} addMenu={addMenu} />
    </NewPageMenu>
  )
}

/**
 * The check icon is hidden rather than left out for pages that are not open, so that all titles
 * start at the same place. Rows are keyed by `rel`, which must be unique within a group.
 */
function PageGroup(props: { label: string; pages: readonly WikiPageEntry[]; addMenu: AddMenuModel }) {
  const { label, pages, addMenu } = props
  // Leaves out the separator and the label too, so an empty group shows no bare heading.
  if (pages.length === 0) return null
  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuGroup>
        <DropdownMenuLabel>{label}</DropdownMenuLabel>
        {pages.map(({ rel, title, mtimeMs }) => (
          <DropdownMenuItem key={rel} title={title} onClick={() => addMenu.onOpen(rel)}>
            <Check className={cn(!addMenu.openRels.has(rel) && 'invisible')} />
            <span className="truncate font-serif">{title}</span>
            <DropdownMenuShortcut className="shrink-0">{formatShortDate(mtimeMs)}</DropdownMenuShortcut>
          </DropdownMenuItem>
        ))}
      </DropdownMenuGroup>
    </>
  )
}
