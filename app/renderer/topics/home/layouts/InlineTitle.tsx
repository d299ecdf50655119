// A topic's title on its card or row. A click on it renames the topic in place.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { Pin } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import { TopicStatusRing } from '../../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import { cn, focusRing, RenameField } from '../../../ui/index.ts'
import { validateTopicTitle } from '../../../wiki/topics/topicActions.ts'
import type { TopicCardProps } from './TopicList.tsx'

/**
 * Shared by the status ring and the pin, so that both sit in the line of text and are cut off or
 * wrapped with it.
 */
const GLYPH = 'mr-1.5 inline-block align-[-1px]'

/**
 * Switches between a button and a field by `isEditing`, which comes from outside. A click only
 * asks for the rename through the handlers; the field appears once the prop has changed.
 */
export function InlineTitle(props: TopicCardProps & { lines: 1 | 2; showStatus?: boolean }) {
  const { page, isPinned, handlers } = props
  const { t } = useTranslation('topics')
  if (props.isEditing) return <InlineTitleEditor {...props} />
  return (
    <button
      type="button"
      title={page.title}
      aria-label={t('inlineTitle.rename', { title: page.title })}
      onClick={(event) => {
        // Keeps the click from also reaching the handlers of the card or row around the title.
        event.stopPropagation()
        handlers.onStartRename(page)
      }}
      className={cn(
        '-mx-1 block min-w-0 max-w-[calc(100%+8px)] rounded-badge px-1 text-left font-medium font-serif text-title transition-colors duration-120',
        !props.isSelecting && 'cursor-text hover:bg-ink/5',
        focusRing,
      )}
    >
      <span className={props.lines === 1 ? 'block truncate' : 'wrap-anywhere line-clamp-2'}>
        {props.showStatus && <TopicStatusRing status={page.status} className={GLYPH} />}
        {isPinned && <Pin role="img" aria-label={t('pinned')} className={cn(GLYPH, 'size-3 text-ink-3')} />}
        {page.title}
      </span>
    </button>
  )
}

/**
 * Mounted only while the title is edited, so each rename starts with a new field that holds the
 * current title.
 */
function InlineTitleEditor({ page, handlers }: TopicCardProps) {
  const { t } = useTranslation('topics')
  const isShown = useRef(false)
  useEffect(() => {
    // Set in the effect and not as the initial value, because in Strict Mode React runs the
    // cleanup once and then the effect again.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  // Turns a failure into a message that it resolves with, so the field gets a value and not a
  // rejected promise. If the field is gone, that value has nowhere to appear and the toast shows
  // it instead.
  function commit(title: string): Promise<unknown> {
    return handlers.onCommitRename(page, title).catch((error) => {
      const message = errorMessageOr(error, t('inlineTitle.renameFailed'))
      // The rename starts when the field loses the focus, so the user may be on another screen by now.
      if (!isShown.current) toast.error(message)
      return message
    })
  }

  // A `null` title from the field means that the user gave up, which must not start a rename.
  return (
    <div className="-mx-1.75 -my-0.75 min-w-0 flex-1 select-text">
      <RenameField
        label={t('inlineTitle.nameLabel')}
        busyLabel={t('inlineTitle.renaming')}
        value={page.title}
        validate={(title) => validateTopicTitle(title, page.rel)}
        onDone={(title) => (title === null ? handlers.onCancelRename(page) : commit(title))}
        className="font-medium font-serif text-title"
      />
    </div>
  )
}
