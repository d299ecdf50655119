// Shows the text of a source whose format has no reader, as plain paragraphs. It saves no reading position.

import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { getContentRawText } from '../../library/articles/contentRaw.ts'
import type { Book } from '../../library/book.ts'
import { EmptyState, ScrollArea, Truncate, TypeTile } from '../../ui/index.ts'
import { useScrollFocus } from '../useScrollFocus.ts'

export function PlainTextReader({ book }: { book: Book }) {
  const scroller = useRef<HTMLDivElement>(null)
  useScrollFocus(scroller)
  return (
    <ScrollArea
      viewport={{ ref: scroller, tabIndex: 0, className: 'outline-none' }}
      className="h-full bg-paper text-ink-read"
    >
      <div className="mx-auto max-w-192 p-10 pb-24">
        <header className="mb-8 flex items-center gap-3">
          <TypeTile kind="article" />
          <div className="min-w-0">
            <p className="text-ink-3 text-tiny uppercase">Article</p>
            <Truncate text={book.title} className="font-semibold font-serif text-topic" />
            {book.author && <p className="text-ink-3 text-small">{book.author}</p>}
          </div>
        </header>
        <Paragraphs bookId={book.id} />
      </div>
    </ScrollArea>
  )
}

function Paragraphs({ bookId }: { bookId: string }) {
  const { t } = useTranslation('reader')
  const paragraphs = useParagraphs(bookId)
  if (!paragraphs) {
    return <p className="text-ink-3 transition-opacity delay-200 starting:opacity-0">{t('plainText.loading')}</p>
  }
  if (paragraphs.length === 0) return <EmptyState title={t('plainText.empty')} description={t('plainText.emptyHint')} />
  return paragraphs.map((paragraph, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
    <p key={index} dir="auto" className="wrap-anywhere mb-4 whitespace-pre-wrap font-read text-[17px] leading-8">
      {paragraph}
    </p>
  ))
}

/** Returns the paragraphs, or null until they are read. A text that cannot be read counts as empty. */
function useParagraphs(bookId: string): readonly string[] | null {
  const [read, setRead] = useState<{ bookId: string; paragraphs: string[] } | null>(null)
  useEffect(() => {
    let isWanted = true
    getContentRawText(bookId)
      .catch(() => '')
      .then((text) => isWanted && setRead({ bookId, paragraphs: toParagraphs(text) }))
    return () => {
      isWanted = false
    }
  }, [bookId])
  return read?.bookId === bookId ? read.paragraphs : null
}

/** Divides a text into paragraphs at its blank lines. */
function toParagraphs(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean)
}
