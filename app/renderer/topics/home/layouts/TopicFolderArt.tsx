// The picture of a topic: a folder with its first sources as sheets behind a frosted flap. The list handles a click
// on it, and opens the topic.

import { memo } from 'react'
import { useTranslation } from '../../../i18n/index.ts'
import type { Book } from '../../../library/book.ts'
import type { WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import { useCoverThumbnail, useTopicSources } from './cardSources.ts'
import './folderArt.css'

const back = (
  <svg viewBox="0 0 321 241" aria-hidden="true" className="folder-back">
    <path d="M5 39a18 18 0 0 1 18-18h84c7 0 12 3 16 8l7 9c4 5 9 8 16 8h152a18 18 0 0 1 18 18v157a18 18 0 0 1-18 18H23a18 18 0 0 1-18-18z" />
  </svg>
)

export const TopicFolderArt = memo(function TopicFolderArt({ page }: { page: WikiPageEntry }) {
  const { t } = useTranslation('topics')
  const [first, second, third] = useTopicSources(page)
  const firstCover = useCoverThumbnail(first?.id)
  const secondCover = useCoverThumbnail(second?.id)
  return (
    <button type="button" aria-label={t('inlineTitle.openNamed', { title: page.title })} className="folder">
      {back}
      <Sheet place="last" book={third} />
      <Sheet place="middle" book={second} cover={secondCover} />
      <Sheet place="front" book={first} cover={firstCover} title={firstCover === null ? first?.title : undefined} />
      <span className="folder-flap">
        {/* A blurred copy of the covers: a backdrop filter on every folder doubled the time of a frame. */}
        {(firstCover || secondCover) && (
          <span className="folder-frost">
            {secondCover && <Sheet place="middle" book={second} cover={secondCover} />}
            <Sheet place="front" book={first} cover={firstCover} />
          </span>
        )}
      </span>
    </button>
  )
})

interface SheetProps {
  place: 'front' | 'middle' | 'last'
  book: Book | undefined
  cover?: string | null | undefined
  title?: string | undefined
}

function Sheet({ place, book, cover, title }: SheetProps) {
  return (
    <span className="folder-sheet" data-place={place} data-format={book?.format}>
      {cover && <img src={cover} alt="" draggable={false} />}
      {title && <span className="folder-sheet-title">{title}</span>}
    </span>
  )
}
