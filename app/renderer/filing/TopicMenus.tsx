// The contents of the menus for a topic. Their owner decides what each choice does.

import { Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '../ui/index.ts'
import { TOPIC_STATUS_LABELS, TOPIC_STATUS_ORDER } from '../wiki/topics/topicStatus.ts'
import type { TopicStatus } from '../wiki/wikiIndex.ts'
import { TopicStatusRing } from './TopicStatusMarks.tsx'

interface StatusChoice {
  status: TopicStatus
  /** Not called for the current status. */
  onSetStatus(status: TopicStatus): void
}

export function TopicStatusSubmenu({ status, label, onSetStatus }: StatusChoice & { label: string }) {
  return (
    <DropdownMenuRadioGroup value={status} onValueChange={(chosen) => chosen !== status && onSetStatus(chosen)}>
      <DropdownMenuLabel>{label}</DropdownMenuLabel>
      {TOPIC_STATUS_ORDER.map((choice) => (
        <DropdownMenuRadioItem key={choice} value={choice} closeOnClick>
          <StatusInMenu status={choice} />
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  )
}

export function StatusInMenu({ status }: { status: TopicStatus }) {
  return (
    <>
      {/* A menu's row would paint a bare icon grey. */}
      <span className="grid size-4 place-items-center">
        <TopicStatusRing status={status} />
      </span>
      {TOPIC_STATUS_LABELS[status]}
    </>
  )
}

export interface TopicRowMenuProps extends StatusChoice {
  pinned: boolean
  /** True when `onRename` opens a field in place of the title, which must keep the focus. */
  renameInline?: boolean | undefined
  onTogglePin(): void
  onRename(): void
  onDelete(): void
}

/** Draws only the menu's popup: put it into a `DropdownMenu` beside the trigger. */
export function TopicRowMenu(props: TopicRowMenuProps) {
  const { t } = useTranslation('topics')
  const isRenaming = useRef(false)
  function rename(): void {
    isRenaming.current = props.renameInline === true
    props.onRename()
  }
  return (
    <DropdownMenuContent
      align="end"
      className="min-w-49 data-closed:pointer-events-none"
      onFocus={() => {
        isRenaming.current = false
      }}
      // The focus stays in what the chosen entry has opened: the field for the title, or the question before deleting.
      finalFocus={() => !isRenaming.current && !document.activeElement?.closest('[role="alertdialog"]')}
    >
      <DropdownMenuItem onClick={() => props.onTogglePin()}>
        {props.pinned ? <PinOff /> : <Pin />}
        {props.pinned ? t('menu.unpin') : t('menu.pin')}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <TopicStatusSubmenu status={props.status} label={t('menu.status')} onSetStatus={props.onSetStatus} />
      <DropdownMenuSeparator />
      <DropdownMenuItem onClick={rename}>
        <Pencil />
        {t('menu.rename')}
      </DropdownMenuItem>
      <DropdownMenuItem variant="destructive" onClick={() => props.onDelete()}>
        <Trash2 />
        {t('menu.delete')}
      </DropdownMenuItem>
    </DropdownMenuContent>
  )
}
