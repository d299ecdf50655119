// The stored chats: found by their titles, opened, renamed and deleted.

import type { SessionSummary } from '@quillmere/core/agent/protocol.ts'
import { Pencil, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Badge,
  cn,
  EmptyState,
  focusRingInside,
  IconButton,
  RenameField,
  SearchField,
  Skeleton,
  Spinner,
} from '../../ui/index.ts'
import { confirmAction } from '../../widgets/confirmAction.ts'
import { deleteSession, openSession, renameSession } from '../conversation.ts'
import { useAgentStore } from '../useAgentStore.ts'

/**
 * Tells three states apart: the list has not been loaded, there are no chats at all, and no title
 * matches the query. `isListed` is needed for this because the list of sessions can be empty in
 * each of them but the last.
 */
export function ChatHistory() {
  const { t } = useTranslation('agent')
  const sessions = useAgentStore((state) => state.sessions)
  const isListed = useAgentStore((state) => state.areSessionsListed)
  const sessionPath = useAgentStore((state) => state.sessionPath)
  const [query, setQuery] = useState('')
  // Grouped again on each render with the current time, so a chat moves from today to earlier at
  // the first render after midnight.
  const groups = groupSessions(sessions, query, new Date())
  return (
    <>
      <div className="shrink-0 px-3 pt-3 pb-1">
        <SearchField
          autoFocus
          label={t('histSearch')}
          clearLabel={t('histClear')}
          value={query}
          onValueChange={setQuery}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-3 pb-3">
        {!isListed && (
          <div role="status" aria-label={t('histLoading')} className="px-2.5 pt-5 *:mb-6 *:h-3">
            <Skeleton className="w-3/5" />
            <Skeleton className="w-2/5" />
            <Skeleton className="w-1/2" />
          </div>
        )}
        {isListed && groups.length === 0 && (
          <EmptyState className="h-full" title={t(sessions.length === 0 ? 'histEmpty' : 'histNoMatch')} />
        )}
        {groups.map(({ label, chats }) => (
          <section key={label}>
            <h3 className="px-2.5 pt-3 pb-1 text-ink-3 text-small">{t(label)}</h3>
            <ul>
              {chats.map((chat) => (
                <SessionRow key={chat.path} chat={chat} isCurrent={chat.path === sessionPath} />
              ))}
            </ul>
          </section>
        ))}
      </div>
    </>
  )
}

/**
 * Splits the matching chats at the last midnight and keeps their order within each group. It takes
 * `now` as an argument, so the result depends on nothing but its input.
 */
export function groupSessions(sessions: readonly SessionSummary[], query: string, now: Date) {
  // A blank query becomes an empty string, which every title includes, so all chats match.
  // Otherwise case and outer spaces do not count: " Plan " finds "Travel planning".
  const wanted = query.trim().toLowerCase()
  // `setHours` changes the copy and returns its time in milliseconds, so `now` stays as it was. At
  // 14:30 the limit is 00:00 of the same local day: a chat changed at exactly 00:00 is from today,
  // one changed at 23:59 the evening before is earlier.
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  const matches = sessions.filter(({ title }) => title.toLowerCase().includes(wanted))
  const groups = [
    { label: 'histToday', chats: matches.filter(({ modified }) => modified >= midnight) },
    { label: 'histEarlier', chats: matches.filter(({ modified }) => modified < midnight) },
  ] as const
  // Empty groups are dropped, so no heading stands without rows, and the caller can read an empty
  // result as "nothing matches".
  return groups.filter(({ chats }) => chats.length > 0)
}

/**
 * Once reached, a row keeps its buttons mounted, as `isReached` is never set back. From then on
 * the hover and focus classes show and hide them.
 */
function SessionRow({ chat: { path, title }, isCurrent }: { chat: SessionSummary; isCurrent: boolean }) {
  const { t } = useTranslation('agent')
  const row = useRef<HTMLLIElement>(null)
  // One value instead of several flags, so that a row cannot be renamed and opened at once. The
  // buttons for renaming and deleting are drawn in the `shown` mode alone.
  const [mode, setMode] = useState<'shown' | 'renaming' | 'opening'>('shown')
  // There may be hundreds of rows. Only the one under the pointer or with the focus draws its buttons.
  const [isReached, setIsReached] = useState(false)

  /**
   * Moves the focus from a control that is about to disappear to the panel, which would not receive Escape without it.
   */
  function keepFocusInPanel(): void {
    // Acts only if the focus is inside this row, so it is not taken from another place where the
    // user has moved it.
    if (row.current?.contains(document.activeElement)) row.current.closest<HTMLElement>('[role=dialog]')?.focus()
  }

  async function open(): Promise<void> {
    // Further clicks on the row are ignored until the first has finished.
    if (mode === 'opening') return
    setMode('opening')
    // The error is caught here and not by the caller, so the spinner also goes away after a
    // failure.
    await openSession(path).catch(warn)
    setMode('shown')
  }

  // Ends the renaming in either case; a null or empty name leaves the title alone. The focus must
  // move first, while the field is still in the document, because the next render removes it.
  function rename(name: string | null): void {
    keepFocusInPanel()
    setMode('shown')
    if (name) renameSession(path, name).catch(warn)
  }

  async function remove(): Promise<void> {
    // The focus is moved after the user has agreed and before the deletion, while the row still
    // exists. A failed deletion is not caught here: it reaches the `catch` at the button.
    if (!(await confirmAction(t('histDeleteConfirm')))) return
    keepFocusInPanel()
    await deleteSession(path)
  }

  return (
    <li
      ref={row}
      onPointerEnter={() => setIsReached(true)}
      onFocus={() => setIsReached(true)}
      className={cn(
        'group relative flex h-9 items-center rounded-menu transition-colors duration-120',
        mode === 'renaming' ? 'px-0.75' : 'hover:bg-hover',
        isCurrent &&
          'before:absolute before:inset-y-2.5 before:-left-1.5 before:w-0.75 before:rounded-full before:bg-accent',
      )}
    >
      {mode === 'renaming' ? (
        <RenameField label={t('histRename')} value={title} onDone={rename} className="font-semibold" />
      ) : (
        <>
          <button
            type="button"
            aria-label={title}
            aria-current={isCurrent || undefined}
            onClick={open}
            className={cn(
              'flex size-full cursor-default items-center gap-2 rounded-menu pr-16 pl-2.5',
              focusRingInside,
            )}
          >
            <span className="truncate font-semibold">{title}</span>
            {isCurrent && <Badge>{t('histCurrent')}</Badge>}
          </button>
          {mode === 'opening' && <Spinner className="absolute right-2.5 text-ink-3" />}
          {mode === 'shown' && isReached && (
            <div className="absolute right-1 flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 *:not-data-disabled:hover:bg-press!">
              <IconButton label={t('histRename')} size="sm" onClick={() => setMode('renaming')}>
                <Pencil className="size-3.5" />
              </IconButton>
              <IconButton label={t('histDelete')} size="sm" onClick={() => remove().catch(warn)}>
                <Trash2 className="size-3.5" />
              </IconButton>
            </div>
          )}
        </>
      )}
    </li>
  )
}

/** Logs the error and tells the user nothing: the list itself shows whether the change worked. */
function warn(error: unknown): void {
  console.warn('[agent]', error)
}
