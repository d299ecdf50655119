// One source on a page of its own. The shell's top bar above it shows its title and actions.

import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { DeleteMaterialDialog } from '../filing/DeleteMaterialDialog.tsx'
import { MaterialMoreMenu } from '../filing/MaterialMoreMenu.tsx'
import { TopicAssignFlow } from '../filing/TopicAssignFlow.tsx'
import { useTranslation } from '../i18n/index.ts'
import type { Book } from '../library/book.ts'
import type { ReaderPosition } from '../library/position.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { fromTopicRel, type ReaderOrigin } from '../navigation/routes.ts'
import { useLayoutStore, useWideLayout } from '../navigation/useLayoutStore.ts'
import { EmbeddedBookReader } from './EmbeddedBookReader.tsx'
import { SingleTabHeader } from './SingleTabHeader.tsx'
import { TranscriptReader } from './transcript/TranscriptReader.tsx'

export interface ReaderPageProps {
  bookId: string
  /**
   * Only used to work out the topic that the source is read beside.
   */
  from?: ReaderOrigin | undefined
  /** A position to show once. */
  locate?: ReaderPosition | undefined
  /**
   * Ends the request in `locate`. It is called for a recording too, although nothing is shown
   * there.
   */
  onLocated: () => void
  onBack: () => void
  onOpenTopic: (rel: string) => void
  onDeleted: () => void
}

/**
 * A recording gets its own reader, and everything else goes through EmbeddedBookReader, which is
 * permanently active here because no other pane competes for the keys.
 */
export function ReaderPage({ bookId, from, locate, onLocated, onBack, onOpenTopic, onDeleted }: ReaderPageProps) {
  const { t } = useTranslation('reader')
  // Undefined while no book in the store has this id. The title then falls back to a general word
  // and the actions are left out, but the embedded reader is mounted all the same and shows what
  // is wrong.
  const book = useBookStore(({ books }) => books.find(({ id }) => id === bookId))
  const { readerFocus, setReaderFocus } = useLayoutStore()
  const isWide = useWideLayout()

  // The focus mode is kept in the layout store and outlives this page. It is reset on arrival and
  // on leaving, or the next source would open without its header.
  useEffect(() => {
    setReaderFocus(false)
    return () => setReaderFocus(false)
  }, [setReaderFocus])

  // A recording has no positions to show, so a request for one counts as done.
  const isRecording = book?.format === 'transcript'
  // An effect event calls the newest `onLocated` without being a dependency, so a host that passes
  // a new function at each render does not set off the effect again.
  const acknowledge = useEffectEvent(onLocated)
  // `isRecording` is a dependency because the book may arrive after the request: it is false until
  // then, and the request is acknowledged once the format is known.
  useEffect(() => {
    if (isRecording && locate) acknowledge()
  }, [isRecording, locate])

  return (
    <>
      {book && <BookActions book={book} onDeleted={onDeleted} />}
      {isWide && !readerFocus && <SingleTabHeader title={book?.title ?? t('focus.sourceFallback')} onClose={onBack} />}
      {isRecording ? (
        <TranscriptReader bookId={bookId} />
      ) : (
        <EmbeddedBookReader
          key={bookId}
          bookId={bookId}
          active
          onFocusIn={() => {}}
          focused={readerFocus}
          onToggleFocus={() => setReaderFocus(!readerFocus)}
          topicRel={fromTopicRel(from)}
          onOpenTopic={onOpenTopic}
          locate={locate}
          onLocated={onLocated}
        />
      )}
    </>
  )
}

/** The actions for the source, drawn into the shell's top bar. */
function BookActions({ book, onDeleted }: { book: Book; onDeleted: () => void }) {
  // The element in the top bar that the menu is drawn into. Without it the dialogs are left out as
  // well.
  const slot = useLayoutStore((state) => state.actionsSlot)
  const [isAssigning, setIsAssigning] = useState(false)
  // The dialog takes a list, and an empty one means that nothing is to be deleted. Closing the
  // dialog therefore sets the list back to empty.
  const [deleting, setDeleting] = useState<readonly Book[]>([])
  if (!slot) return null
  return (
    <>
      {createPortal(
        <MaterialMoreMenu
          bookId={book.id}
          title={book.title}
          onAssign={() => setIsAssigning(true)}
          onDelete={() => setDeleting([book])}
        />,
        slot,
      )}
      <TopicAssignFlow bookIds={isAssigning ? [book.id] : null} onOpenChange={setIsAssigning} />
      <DeleteMaterialDialog books={deleting} onOpenChange={() => setDeleting([])} onDeleted={onDeleted} />
    </>
  )
}
