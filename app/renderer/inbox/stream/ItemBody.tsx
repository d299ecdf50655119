// The body of an open item: its full text in the library's article reader, or else its summary and a link to its page.

import { useEffect, useMemo, useRef, useState } from 'react'
import type { ListedFeedItem } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { isDesktop, openUrl } from '../../platform/index.ts'
import { ArticleReader } from '../../reader/article/ArticleReader.tsx'
import { hasSelectionLeft } from '../../reader/selection/placement.ts'
import { SelectionActionBar } from '../../reader/selection/SelectionActionBar.tsx'
import { TranslationBubble } from '../../reader/selection/TranslationBubble.tsx'
import { useReaderSettings } from '../../reader/settings/useReaderSettings.ts'
import { useScrollFocus } from '../../reader/useScrollFocus.ts'
import { Button, Spinner } from '../../ui/index.ts'
import type { ItemSelection } from './useItemSelection.ts'

/** "reading" from the database takes a moment; "fetching" the article behind the link may take seconds. */
export type ItemContent = { state: 'reading' | 'fetching' | 'none' } | { state: 'text'; html: string }

/**
 * Stored content comes first; the article behind the link is asked for only when nothing is stored
 * and the item has a link. The state therefore goes from "reading" straight to "text" or "none",
 * or passes through "fetching" on the way.
 */
export function useItemContent({ id, link }: ListedFeedItem): ItemContent {
  const [content, setContent] = useState<ItemContent>({ state: 'reading' })
  useEffect(() => {
    // Each run of the effect has its own flag, which its cleanup turns off. A slow answer for an
    // item that has since been left then changes nothing on screen.
    let isWanted = true
    async function load(): Promise<void> {
      const { readContent, ensureContent } = useInboxStore.getState()
      // A failed read becomes null and is treated like an empty one, so an item with a link still
      // goes on to the fetch.
      let html = await readContent(id).catch(() => null) // the summary is shown instead
      // The flag is checked before the fetch too, so an item left during the read starts none. A
      // fetch that is already running is not cancelled; its result is merely not shown here.
      if (!html && link && isWanted) {
        setContent({ state: 'fetching' })
        html = await ensureContent(id)
      }
      // An empty string counts as no content, just like null.
      if (isWanted) setContent(html ? { state: 'text', html } : { state: 'none' })
    }
    void load()
    return () => {
      isWanted = false
    }
  }, [id, link])
  return content
}

/**
 * The reader sits in a wrapper of its own, and the action bar and the bubble are its siblings. A
 * mouse press in the text therefore closes them, while a press on one of their own buttons does
 * not pass through that handler. Scrolling is caught in the capture phase because scroll events of
 * an inner element do not bubble up to the wrapper. The excerpt hint is left out once the item is
 * saved.
 */
export function ItemArticle({
  item,
  html,
  selection,
}: {
  item: ListedFeedItem
  html: string
  selection: ItemSelection
}) {
  const { t } = useTranslation('feeds')
  const { id, title, link } = item
  const { bubble, isShown, close } = selection
  const area = useRef<HTMLDivElement>(null)
  // Each call builds a new object with a new createdAt. The memo keeps one book while id, title
  // and link are the same, so a mere change of status does not hand the reader a different book.
  const book = useMemo(() => feedItemAsBook({ id, title, link }), [id, title, link])
  const { settings } = useReaderSettings()
  // The area is measured during rendering, but only while something is shown, because reading
  // these sizes can force a layout. 800 by 600 is used if the element is not there yet.
  const [width, height] = isShown ? [area.current?.offsetWidth ?? 800, area.current?.offsetHeight ?? 600] : [0, 0]
  return (
    <div ref={area} className="relative isolate min-h-0 flex-1 overflow-hidden">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only closes what stands beside a selection */}
      <div
        className="contents"
        onMouseDown={() => isShown && close()}
        onScrollCapture={() => isShown && hasSelectionLeft(bubble.y, area.current) && close()}
      >
        <ArticleReader
          book={book}
          html={html}
          settings={settings}
          header={<ItemTitle title={title} />}
          onProgress={selection.notePosition}
          onSelect={selection.select}
        />
      </div>
      {bubble.showActionBar && (
        <SelectionActionBar
          {...bubble}
          containerWidth={width}
          hint={item.status === 'saved' ? undefined : t('reader.excerptHint')}
          onTranslate={selection.translate}
          onSave={selection.excerpt}
          onAskAi={selection.ask}
        />
      )}
      <TranslationBubble
        bubble={bubble}
        containerWidth={width}
        containerHeight={height}
        onSave={selection.excerptWithTranslation}
        onClose={close}
        onRetry={selection.translate}
      />
    </div>
  )
}

/** This book is never stored. Its id tells the article reader that there is no source to cite. */
function feedItemAsBook({ id, title, link }: Pick<ListedFeedItem, 'id' | 'title' | 'link'>): Book {
  // The prefix turns an item id such as "ice" into "feed:ice". A null link becomes undefined,
  // which is how a book says that it has no source URL.
  return {
    id: `feed:${id}`,
    filePath: '',
    title,
    author: '',
    language: 'zh',
    format: 'article' as const,
    sourceUrl: link ?? undefined,
    createdAt: Date.now(),
    firstOpenedAt: null,
    topicId: null,
    topicSource: 'ai' as const,
  }
}

/**
 * While the article is being fetched, the status line takes the place of both the summary and the
 * link; only the title stays. Afterwards an item without a summary says that it has just a title.
 */
export function ItemSummary({
  item: { title, summary, link },
  isFetching,
}: {
  item: ListedFeedItem
  isFetching: boolean
}) {
  const { t } = useTranslation('feeds')
  const scroller = useRef<HTMLDivElement>(null)
  // The scroller has tabIndex -1, so code can focus it although the Tab key passes it by. Without
  // that attribute a plain div could not take the focus.
  useScrollFocus(scroller)
  function openOriginal(): void {
    // The button is drawn only for an item with a link, but TypeScript does not carry that check
    // into this function, so it is made again.
    if (link && isDesktop()) openUrl(link).catch(() => {}) // not every kind of link can be opened
  }
  return (
    <div ref={scroller} tabIndex={-1} className="min-h-0 flex-1 overflow-y-auto outline-none">
      <div className="mx-auto max-w-180 px-8 pt-10 pb-24">
        <ItemTitle title={title} />
        {isFetching ? (
          <p role="status" className="flex items-center gap-2 text-ink-3">
            <Spinner />
            {t('reader.fetchingContent')}
          </p>
        ) : (
          <>
            {summary ? (
              <p dir="auto" className="wrap-anywhere font-serif text-ink-read text-read">
                {summary}
              </p>
            ) : (
              <p className="text-ink-3">{t('reader.titleOnly')}</p>
            )}
            {link && (
              <Button variant="link" onClick={openOriginal} className="mt-3">
                {t('reader.openInBrowser')}
              </Button>
            )}
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Shared by the article and the summary, so both open with the same heading. With dir="auto" the
 * title's own letters set its direction: a Hebrew title runs from right to left.
 */
function ItemTitle({ title }: { title: string }) {
  return (
    <h2 dir="auto" className="wrap-anywhere mb-4 text-pretty font-semibold font-serif text-chapter text-ink">
      {title}
    </h2>
  )
}
