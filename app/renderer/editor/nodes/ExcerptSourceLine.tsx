// The line under an excerpt that names the source or page it was taken from, and leads back there.

import { Book } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { i18n } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { blockNumberOf } from '../../wiki/format/blockIds.ts'
import { findTitleIndexEntry } from '../../wiki/links.ts'
import { pageTypeDotClass } from '../../wiki/pages/pageTypeStyles.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { ExcerptSource } from '../cite/excerptContainer.ts'
import { useCitedBook } from './citedBook.ts'
import { useWikiNodeContext, useWikiNodeStore } from './nodeContext.ts'
import { readPageTextCached } from './pageTextCache.ts'
import { findUnsavedBlock } from './unsavedBlock.ts'

/**
 * Draws the origin of an excerpt, with one component for a book and one for a wiki page. Each
 * works out title, tooltip and state, and hands them to `SourceLine`, which alone decides on the
 * markup. For a page, the text is also read to find the number of the cited paragraph, which is
 * added once it is known.
 */
export function ExcerptSourceLine({ source }: { source: ExcerptSource }) {
  return source.kind === 'book' ? (
    <ExcerptBookSource bookId={source.bookId} position={source.position} />
  ) : (
    <ExcerptPageSource rel={source.rel} blockId={source.blockId} />
  )
}

/**
 * A gone book keeps its button, struck through, because `open` may still be there to call. Until a
 * title is known, the general word for a source stands in.
 */
function ExcerptBookSource({ bookId, position }: { bookId: string; position?: string | null }) {
  const onOpenBook = useWikiNodeContext((context) => context.onOpenBook)
  const { title, isGone, open } = useCitedBook(onOpenBook, bookId, position)
  return (
    <SourceLine
      marker={<Book size={12} />}
      title={title || i18n.t('editor:bookCitation.source')}
      hint={isGone ? i18n.t('editor:excerpt.bookGone') : title}
      isGone={isGone}
      isUnavailable={isGone}
      onOpen={open}
    />
  )
}

function ExcerptPageSource({ rel, blockId }: { rel: string; blockId: string }) {
  // The store itself is needed only at the click, which reads the current `onOpenPage` from it
  // without drawing the line again when that changes.
  const store = useWikiNodeStore()
  const page = useWikiNodeContext(
    useShallow(({ names }) => {
      // This builds a new object at every call; the shallow comparison keeps the old one while its
      // three fields are equal, and so avoids needless redraws.
      const entry = findTitleIndexEntry(names, rel)
      return entry && { rel: entry.rel, title: entry.title, type: entry.type }
    }),
  )
  // A missing page passes null, for which nothing is read.
  const place = useBlockPlace(page?.rel ?? null, blockId)

  // A missing page comes first, since its blocks cannot be looked up. A deleted block changes the
  // tooltip and strikes the title, but the page can still be opened.
  function hint(): string {
    if (!page) return i18n.t('editor:link.sourcePageMissing')
    return place === 'deleted' ? i18n.t('editor:link.sourceBlockDeleted') : page.rel
  }
  return (
    <SourceLine
      marker={page && <span className={pageTypeDotClass(page.type)} />}
      title={page?.title ?? titleOfRel(rel)}
      suffix={typeof place === 'number' && i18n.t('editor:excerpt.paragraph', { n: place })}
      hint={hint()}
      isGone={!page || place === 'deleted'}
      onOpen={page ? () => store.getState().onOpenPage(page.rel, { blockId }) : undefined}
    />
  )
}

/** The number of the cited paragraph. It is unknown while the page is read, and while the block is not saved yet. */
type BlockPlace = number | 'unknown' | 'deleted'

/**
 * If the block is found as paragraph 3, the result is 3. If it is not in the text that was read,
 * an unsaved block gives 'unknown' and any other 'deleted'. A failed read also counts as
 * 'deleted'.
 */
function useBlockPlace(rel: string | null, blockId: string): BlockPlace {
  const root = useWikiStore((state) => state.root)
  const [place, setPlace] = useState<BlockPlace>('unknown')
  useEffect(() => {
    if (!root || !rel) return
    readPageTextCached(root, rel)
      .then((text) => blockNumberOf(text, blockId) ?? (findUnsavedBlock(rel, blockId) ? 'unknown' : 'deleted'))
      .then(setPlace, () => setPlace('deleted'))
  }, [root, rel, blockId])
  return place
}

interface SourceLineProps {
  marker: ReactNode
  title: string
  suffix?: ReactNode
  hint: string | undefined
  isGone: boolean
  /** True if `onOpen` only says that there is nothing to open. */
  isUnavailable?: boolean
  /**
   * Without it the title is plain text instead of a button.
   */
  onOpen?(): void
}

/**
 * `isGone` governs the strikethrough and the faded marker, `isUnavailable` the cursor and
 * `aria-disabled`. The button is never truly disabled, so a click on an unavailable source still
 * calls `onOpen`.
 */
function SourceLine({ marker, title, suffix, hint, isGone, isUnavailable, onOpen }: SourceLineProps) {
  const quoted = i18n.t('editor:excerpt.quotedTitle', { title })
  const titleClass = cn('truncate', isGone && 'line-through decoration-line-2')
  return (
    <div
      title={hint}
      className="flex w-fit max-w-full select-none items-center whitespace-pre font-sans text-ink-3 text-small"
    >
      {marker && <span className={cn('mr-2 flex', isGone && 'opacity-50')}>{marker}</span>}
      {i18n.t('editor:excerpt.from')}
      {onOpen ? (
        <button
          type="button"
          aria-disabled={isUnavailable}
          className={cn(
            titleClass,
            'rounded-badge underline-offset-3',
            isUnavailable ? 'cursor-default' : 'cursor-pointer hover:text-link hover:underline',
          )}
          onMouseDown={keepFocus}
          onClick={onOpen}
        >
          {quoted}
        </button>
      ) : (
        <span className={titleClass}>{quoted}</span>
      )}
      {suffix}
    </div>
  )
}
