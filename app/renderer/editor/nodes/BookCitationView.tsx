// A citation of a source in the editor.

import { bookIdOfTarget, bookPositionOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { BookCitationChip } from './BookCitationChip.tsx'
import { useCitedBook } from './citedBook.ts'
import { useWikiNodeContext } from './nodeContext.ts'

/**
 * Reads the book id and position out of the node's target, looks the book up, and passes the
 * result to the chip.
 */
export function BookCitationView({ node }: ReactNodeViewProps) {
  const position = bookPositionOfTarget(node.attrs.target)
  const onOpenBook = useWikiNodeContext((context) => context.onOpenBook)
  // A hook must run at every render, so a target without a book id passes an empty string instead
  // of skipping the call.
  const { title, isGone, open } = useCitedBook(onOpenBook, bookIdOfTarget(node.attrs.target) ?? '', position)
  return (
    <NodeViewWrapper as="span">
      <BookCitationChip position={position} bookTitle={title} isGone={isGone} onOpen={open} />
    </NodeViewWrapper>
  )
}
