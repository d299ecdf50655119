// The header of a topic's page: its breadcrumb, its status, and the menu of actions on the whole topic.

import { ChevronDown, Ellipsis, FileX, Minimize2, Pencil, Pin, PinOff, Trash2, Waypoints } from 'lucide-react'
import type { ShellActions } from '../../documents/shellProps.ts'
import { TopicStatusSubmenu } from '../../filing/TopicMenus.tsx'
import { TopicStatusRing } from '../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
  ScreenHeader,
  Truncate,
} from '../../ui/index.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { setTopicsStatus } from '../../wiki/topics/topicActions.ts'
import { toggleTopicPin } from '../../wiki/topics/topicPins.ts'
import { topicOutputs } from '../../wiki/topics/topicRelations.ts'
import { TOPIC_STATUS_LABELS } from '../../wiki/topics/topicStatus.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { type TopicRef, useShownShell } from './shownTopic.ts'
import type { TopicDialog } from './TopicDialogs.tsx'

interface TopicHeaderProps {
  topic: TopicRef
  entry: WikiPageEntry
  shell: ShellActions
  onOpenTopicsRoot(): void
  onOpenDialog(dialog: TopicDialog): void
}

/**
 * `shell` decides what is drawn: the map button is there unless the map is inline, and the focus
 * trail only while `shell.focus` is set. A click on the title leaves the focus if there is one and
 * otherwise opens the note.
 */
export function TopicHeader(props: TopicHeaderProps) {
  // `props` is kept whole because `MoreMenu` takes the same ones.
  const { topic, entry, shell } = props
  const { t } = useTranslation('topics')
  useShownShell(topic, shell)
  return (
    <ScreenHeader
      className="border-line border-b"
      actions={
        <>
          {!shell.mapInline && (
            <Button
              variant="outline"
              size="sm"
              aria-pressed={shell.mapOpen}
              onClick={shell.toggleMap}
              className="aria-pressed:border-accent-line aria-pressed:bg-accent-soft! aria-pressed:text-primary"
            >
              <Waypoints />
              {t('header.map')}
            </Button>
          )}
          <MoreMenu {...props} />
        </>
      }
    >
      <PageBreadcrumb
        label={t('header.navLabel')}
        items={[
          { label: t('header.topics'), onClick: props.onOpenTopicsRoot },
          { label: entry.title, isTitle: true },
        ]}
        // The tab strips hide the topic's own tab, so a click on the title opens it.
        onCurrentClick={shell.focus?.onExit ?? shell.openNote}
      />
      <StatusMenu root={topic.root} entry={entry} />
      {shell.focus && <FocusTrail {...shell.focus} />}
    </ScreenHeader>
  )
}

/**
 * Keeps no status of its own: the ring, the label and the submenu read `entry.status`, so a choice
 * shows once the parent passes an entry with the new status.
 */
function StatusMenu({ root, entry }: { root: string; entry: WikiPageEntry }) {
  // Plain keys are looked up in "topics"; the message after a change comes from "page" and so
  // needs the prefix `page:`.
  const { t } = useTranslation(['topics', 'page'])
  const label = TOPIC_STATUS_LABELS[entry.status]
  // `setTopicsStatus` works on lists, so the one topic is wrapped in an array. The callback builds
  // the message from the names it is given.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={
          <Button variant="ghost" size="sm" aria-label={t('header.statusFor', { status: label })} className="px-2" />
        }
      >
        <TopicStatusRing status={entry.status} />
        {label}
        <ChevronDown className="size-3.5 text-ink-3" />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        <TopicStatusSubmenu
          label={t('header.status')}
          status={entry.status}
          onSetStatus={(status) =>
            setTopicsStatus(root, [entry], status, (names) => t('page:topic.statusChanged', names))
          }
        />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Rendered only while there is a focus, hence `NonNullable`. The texts name the Escape key, but
 * this component handles just the click, so they must be kept in step with the code that handles
 * the key.
 */
function FocusTrail({ title, onExit }: NonNullable<ShellActions['focus']>) {
  const { t } = useTranslation('topics')
  return (
    <>
      <span aria-hidden className="text-ink-3">
        /
      </span>
      <Truncate text={title} className="font-serif text-topic" />
      <IconButton size="sm" label={t('header.exitFocus')} hint={t('header.exitFocusEsc')} onClick={onExit}>
        <Minimize2 />
      </IconButton>
      <span className="shrink-0 text-ink-3 text-small">{t('header.escToExit')}</span>
    </>
  )
}

function MoreMenu({ topic: { root, rel }, entry: { title }, shell, onOpenDialog }: TopicHeaderProps) {
  const { t } = useTranslation('topics')
  // Undefined when the store has no pins for this wiki folder, which the menu treats as not
  // pinned.
  const isPinned = useTopicPinsStore(({ pins }) => pins[root]?.includes(rel))
  // Finds the summary that is open right now, if it belongs to this topic. With outputs x and y,
  // and y active, the menu offers to delete y; with a source's tab active it has no such item.
  // Selecting the path and not the entry keeps the value equal when the index brings new objects.
  const summaryRel = useWikiIndexStore(
    ({ index }) => topicOutputs(index, rel).find((summary) => summary.rel === shell.activeRel)?.rel,
  )
  // Pinning happens at once, while the other items open a dialog. The summary's path travels in
  // the dialog, so a later change of the active tab does not alter what gets deleted.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={
          <IconButton label={t('actionsFor', { title })} hint={t('more')} className="-mr-2">
            <Ellipsis />
          </IconButton>
        }
      />
      <DropdownMenuContent align="end" className="min-w-49">
        <DropdownMenuItem onClick={() => toggleTopicPin(root, rel, title)}>
          {isPinned ? <PinOff /> : <Pin />}
          {isPinned ? t('menu.unpin') : t('menu.pin')}
        </DropdownMenuItem>
        <DropdownMenuItem onClick={() => onOpenDialog({ kind: 'rename' })}>
          <Pencil />
          {t('renameDialog.title')}
        </DropdownMenuItem>
        {summaryRel && (
          <DropdownMenuItem onClick={() => onOpenDialog({ kind: 'deleteSummary', rel: summaryRel })}>
            <FileX />
            {t('header.deleteOutput')}
          </DropdownMenuItem>
        )}
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onClick={() => onOpenDialog({ kind: 'deleteTopic' })}>
          <Trash2 />
          {t('menu.delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
