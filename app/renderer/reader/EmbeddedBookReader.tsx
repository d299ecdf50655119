// A source as one element: on the reader's own page, or in a pane beside a topic.

import { useLayoutEffect, useMemo, useRef } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { BookReaderView } from './BookReaderView.tsx'
import type { EmbeddedReader, ReaderPosition } from './types.ts'
import { useIframeFocusCapture } from './useIframeFocusCapture.ts'

export interface EmbeddedBookReaderProps {
  bookId: string
  /** True if this pane has the focus: only then does the reader take keys and requests. */
  active: boolean
  onFocusIn: () => void
  focused: boolean
  onToggleFocus: () => void
  /** The topic that the source is read beside. */
  topicRel?: string | null | undefined
  onOpenTopic?: ((rel: string) => void) | undefined
  /** A position to show once. */
  locate?: ReaderPosition | undefined
  onLocated?: (() => void) | undefined
}

export function EmbeddedBookReader(props: EmbeddedBookReaderProps) {
  const { bookId, active, onFocusIn, focused, topicRel, locate } = props
  const { t } = useTranslation('editor')
  const element = useRef<HTMLElement>(null)
  useIframeFocusCapture(element, onFocusIn)

  // The host may pass new functions each time it renders; the open source need not render again for that.
  const host = useRef(props)
  useLayoutEffect(() => {
    host.current = props
  })
  const opensTopics = props.onOpenTopic !== undefined
  const embedded = useMemo<EmbeddedReader>(
    () => ({
      focused,
      topicRel,
      onToggleFocus: () => host.current.onToggleFocus(),
      onOpenTopic: opensTopics ? (rel) => host.current.onOpenTopic?.(rel) : undefined,
    }),
    [focused, topicRel, opensTopics],
  )
  const onLocated = useMemo(() => () => host.current.onLocated?.(), [])

  return (
    <article
      ref={element}
      aria-label={t('bookCitation.source')}
      data-peek={`book:${bookId}`}
      data-embedded-reader=""
      onPointerDownCapture={onFocusIn}
      onFocusCapture={onFocusIn}
      className="isolate flex min-h-0 min-w-0 flex-1 flex-col overflow-hidden"
    >
      <BookReaderView
        key={bookId}
        bookId={bookId}
        active={active}
        embedded={embedded}
        locate={locate}
        onLocated={onLocated}
      />
    </article>
  )
}
