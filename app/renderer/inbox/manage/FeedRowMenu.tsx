// All that can be done with one feed of the table.

import { BellOff, Clock, Ellipsis, Eye, FolderInput, Pause, Pencil, Play } from 'lucide-react'
import { useRef, useState } from 'react'
import type { FeedFolder } from '../../feeds/feed.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  IconButton,
  RowReveal,
} from '../../ui/index.ts'
import { FolderPicker } from './FolderPicker.tsx'
import {
  changeFeed,
  createFolderAndMove,
  markFeedsSeenWithUndo,
  moveFeedsToFolder,
  toggleFeedsPaused,
  unsubscribeWithUndo,
} from './feedActions.ts'
import type { FeedManageRow } from './manageRows.ts'

/**
 * A feed whose `intervalMin` is not in this list, for example 30, shows no checked entry in the
 * submenu, because the radio group marks an entry only when the two numbers are equal. `as const`
 * keeps each label a literal key instead of a plain string.
 */
const FETCH_INTERVAL_OPTIONS = [
  { minutes: 15, label: 'rowMenu.intervals.m15' },
  { minutes: 60, label: 'rowMenu.intervals.h1' },
  { minutes: 360, label: 'rowMenu.intervals.h6' },
  { minutes: 1440, label: 'rowMenu.intervals.d1' },
] as const

export interface FeedRowMenuProps {
  row: FeedManageRow
  folders: readonly FeedFolder[]
  /**
   * Called after the menu has closed, so it can move the focus to a field without the menu taking
   * it back.
   */
  onRename(): void
}

/**
 * Items that need no further input act directly on a list holding this one feed. Moving and
 * renaming go through `onceClosed` instead, since each opens something that wants the focus. The
 * folder picker stands beside the menu, not inside its content, so it can open after that content
 * has gone.
 */
export function FeedRowMenu({ row: { feed, folderId, hasUnseen }, folders, onRename }: FeedRowMenuProps) {
  const { t } = useTranslation('feeds')
  // Shared by the menu and the folder picker: the picker is placed at this button and gives the
  // focus back to it on closing, though it has no trigger of its own.
  const button = useRef<HTMLButtonElement>(null)
  // Also holds the row's controls in view through `always`, since the picker stays anchored to the
  // button after the pointer has left the row.
  const [isPicking, setIsPicking] = useState(false)
  /** Run once the menu has closed: until then the menu holds the focus, which these actions need. */
  const afterClosing = useRef<(() => void) | null>(null)
  // A click on Rename only stores `onRename`. As the menu closes, `finalFocus` finds a stored
  // action and returns false, so the button does not take the focus. `onOpenChangeComplete(false)`
  // then runs the action. If the menu is closed with Escape, nothing is stored and the button gets
  // the focus as usual.
  const onceClosed = (action: () => void) => () => {
    afterClosing.current = action
  }

  return (
    <RowReveal always={isPicking}>
      <DropdownMenu
        onOpenChange={(isOpen) => {
          // The action is not cleared after it has run, so it must be dropped here. Otherwise
          // choosing Rename, opening the menu again and pressing Escape would start a second
          // rename.
          if (isOpen) afterClosing.current = null
        }}
        onOpenChangeComplete={(isOpen) => isOpen || afterClosing.current?.()}
      >
        <DropdownMenuTrigger
          ref={button}
          render={
            <IconButton size="sm" label={t('rowMenu.moreAria', { title: feed.title })} hint={t('rowMenu.more')} />
          }
        >
          <Ellipsis />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" finalFocus={() => afterClosing.current === null}>
          {hasUnseen && (
            <>
              <DropdownMenuItem onClick={() => markFeedsSeenWithUndo([feed.id])}>
                <Eye />
                {t('bulk.markSeen')}
              </DropdownMenuItem>
              <DropdownMenuSeparator />
            </>
          )}
          <DropdownMenuItem onClick={onceClosed(() => setIsPicking(true))}>
            <FolderInput />
            {t('bulk.moveTo')}
          </DropdownMenuItem>
          <DropdownMenuItem onClick={() => toggleFeedsPaused([feed.id])}>
            {feed.enabled ? <Pause /> : <Play />}
            {t(feed.enabled ? 'bulk.pause' : 'bulk.resume')}
          </DropdownMenuItem>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>
              <Clock />
              {t('rowMenu.interval')}
            </DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuRadioGroup
                value={feed.intervalMin}
                onValueChange={(intervalMin: number) => changeFeed(feed.id, { intervalMin })}
              >
                {FETCH_INTERVAL_OPTIONS.map(({ minutes, label }) => (
                  <DropdownMenuRadioItem key={minutes} value={minutes} closeOnClick>
                    {t(label)}
                  </DropdownMenuRadioItem>
                ))}
              </DropdownMenuRadioGroup>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
          <DropdownMenuItem onClick={onceClosed(onRename)}>
            <Pencil />
            {t('rowMenu.rename')}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem variant="destructive" onClick={() => unsubscribeWithUndo([feed])}>
            <BellOff />
            {t('discover.unsubscribe')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <FolderPicker
        folders={folders}
        current={folderId}
        open={isPicking}
        onOpenChange={setIsPicking}
        anchor={button}
        finalFocus={button}
        align="end"
        onPick={(picked) => moveFeedsToFolder([feed.id], picked)}
        onCreate={(name) => createFolderAndMove([feed.id], name)}
      />
    </RowReveal>
  )
}
