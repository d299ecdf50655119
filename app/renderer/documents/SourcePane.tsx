// A source in a tab, and which source tabs stay built: a reader is costly, so only the last few are kept.

import { isSameList } from '@quillmere/core/isSameList.ts'
import { useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { EmbeddedBookReader, type EmbeddedBookReaderProps } from '../reader/EmbeddedBookReader.tsx'
import { hasEmbeddedReader } from '../reader/formatReaders.ts'
import { activeTabOf, allTabs, isSourceTabRel, type PageTabsState } from '../wiki/tabs/tabsState.ts'
import { BookSourceCard } from './page/BookSourceCard.tsx'
import { DocCardFrame } from './page/DocCardFrame.tsx'

export const MIN_MOUNTED_SOURCE_TABS = 2

/** A source in a tab. `onRead` leaves for the reader's own page. */
export function SourcePane({ onRead, ...reader }: EmbeddedBookReaderProps & { onRead(): void }) {
  const { t } = useTranslation('page')
  const book = useBookStore(({ books }) => books.find(({ id }) => id === reader.bookId))
  const isLibraryRead = useBookStore(({ loaded, error }) => loaded || error !== null)
  if (!book && !isLibraryRead) return null
  if (book && hasEmbeddedReader(book.format)) return <EmbeddedBookReader {...reader} />
  return (
    <DocCardFrame label={t('shell.source')} onFocusIn={reader.onFocusIn}>
      {book ? <BookSourceCard book={book} onRead={onRead} /> : <p className="text-ink-3">{t('shell.sourceGone')}</p>}
    </DocCardFrame>
  )
}

export function useMountedSourceTabIds(state: PageTabsState): readonly string[] {
  const [known, setKnown] = useState<readonly string[]>([])
  const open = new Set(allTabs(state).map(({ id }) => id))
  const active = activeSourceTabIds(state)
  const recent = promoteRecent(known, active).filter((id) => open.has(id))
  if (!isSameList(recent, known)) setKnown(recent)
  return recent.slice(0, Math.max(MIN_MOUNTED_SOURCE_TABS, active.length))
}

/** Returns the active tabs that show a source, that of the focused pane first. */
function activeSourceTabIds(state: PageTabsState): string[] {
  const paneIds = new Set([state.focusedPane, ...state.panes.map(({ id }) => id)])
  return [...paneIds].flatMap((paneId) => {
    const tab = activeTabOf(state, paneId)
    return tab && isSourceTabRel(tab.rel) ? [tab.id] : []
  })
}

function promoteRecent(recent: readonly string[], ids: readonly string[]): string[] {
  return [...new Set([...ids, ...recent])]
}
