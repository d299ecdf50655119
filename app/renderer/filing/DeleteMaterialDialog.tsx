// The dialog that asks before sources are deleted for good. It removes them from their topics first.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { RichText, useTranslation } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import type { Book } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '../ui/index.ts'
import { moveBooksToTopic } from '../wiki/topics/bookTopics.ts'
import { topicRelsByBook } from '../wiki/topics/topicRelations.ts'
import { useWikiIndex, useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'

/**
 * Only these two fields are needed, so a caller can pass a full Book or any object with an id and
 * a title.
 */
type Material = Pick<Book, 'id' | 'title'>

export interface DeleteMaterialDialogProps {
  /** The sources to delete. The dialog is open while there are any. */
  books: readonly Material[]
  /**
   * Called with false after a successful deletion, or when the user closes the dialog. The owner
   * must then empty `books`, since that alone closes it.
   */
  onOpenChange: (open: boolean) => void
  /**
   * Runs once for each source, and only after all of them have been deleted.
   */
  onDeleted?: (bookId: string) => void
}

export function DeleteMaterialDialog({ books, onOpenChange, onDeleted }: DeleteMaterialDialogProps) {
  const { t } = useTranslation('materials')
  // While this is true, requests to close the dialog are ignored and Cancel is disabled.
  const [isDeleting, setIsDeleting] = useState(false)
  // The text stays the same while the dialog fades out.
  const [shown, setShown] = useState(books)
  // Setting state during render makes React render again at once, before anything is painted. An
  // empty list is not copied, so the last sources stay in `shown` after the owner has cleared
  // `books`.
  if (books.length > 0 && books !== shown) setShown(books)
  // Undefined for several sources as well as for none, which selects the bulk wording.
  const [only] = shown.length === 1 ? shown : []

  async function confirm(): Promise<void> {
    setIsDeleting(true)
    try {
      await deleteMaterials(books)
      onOpenChange(false)
      toast.success(t('deleteDialog.deleted'))
      // `books` is the array this call started with, so the loop still covers every source
      // although the owner may have emptied the prop by now.
      for (const { id } of books) onDeleted?.(id)
    } catch (error) {
      toast.error(errorMessageOr(error, t('deleteDialog.failed')))
    } finally {
      setIsDeleting(false)
    }
  }

  return (
    <AlertDialog open={books.length > 0} onOpenChange={(open) => isDeleting || onOpenChange(open)}>
      <AlertDialogContent className="max-w-110">
        <AlertDialogHeader>
          <AlertDialogTitle>{only ? t('deleteDialog.title') : t('deleteDialog.bulkTitle')}</AlertDialogTitle>
          <AlertDialogDescription>
            {only ? (
              <OneMaterial book={only} />
            ) : (
              <>
                {t('deleteDialog.bulkBody')}
                <br />
                {t('deleteDialog.bulkHint')}
              </>
            )}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{t('cancel')}</AlertDialogCancel>
          <Button variant="destructive" busy={isDeleting} onClick={confirm}>
            {isDeleting ? t('deleteDialog.deleting') : t('deleteDialog.confirm')}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

function OneMaterial({ book }: { book: Material }) {
  const { t } = useTranslation('materials')
  const { index } = useWikiIndex()
  const root = useWikiStore((state) => state.root)
  // Until the wiki folder has been read, nothing is known of its topics.
  const isIndexed = useWikiIndexStore(({ indexedRoot }) => indexedRoot === root)
  // If a source has several topics, the text names the first one only.
  const [topicRel] = topicRelsByBook(index).get(book.id) ?? []
  // The topic's page may be absent from the index, in which case the source is described as being
  // in no topic.
  const topic = topicRel === undefined ? undefined : index.byRel.get(topicRel)
  return (
    <>
      {t('deleteDialog.bookTitle', { title: shortened(book.title, 40) })}
      {topic ? (
        <RichText text="materials:deleteDialog.inTopic" values={{ title: shortened(topic.title, 16) }} />
      ) : (
        isIndexed && t('deleteDialog.notInTopics')
      )}
      {t('deleteDialog.irreversible')}
      {topic && (
        <>
          <br />
          {t('deleteDialog.removeHint')}
        </>
      )}
    </>
  )
}

/**
 * Takes the sources out of their topics, then deletes them one by one. A failure in the first step
 * rejects before any source is deleted, and one in the loop leaves the later sources in place. In
 * both cases `confirm` shows the error and the dialog stays open.
 */
async function deleteMaterials(books: readonly Material[]): Promise<void> {
  const ids = books.map(({ id }) => id)
  const { root } = useWikiStore.getState()
  const topics = topicRelsByBook(useWikiIndexStore.getState().index)
  // One source with a topic is enough to pass on all the ids, and null as the target means no
  // topic. Without a wiki folder, or when no source has a topic, the step is skipped.
  if (root !== null && ids.some((id) => topics.has(id))) await moveBooksToTopic(root, ids, null)
  for (const id of ids) await useBookStore.getState().removeBook(id)
}
