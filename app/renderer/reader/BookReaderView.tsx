// One open source in the layout of its format.

import { memo } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { EmptyState } from '../ui/index.ts'
import { type ReaderControllerInput, useReaderController } from './controller/useReaderController.ts'
import { EpubReaderLayout } from './EpubReaderLayout.tsx'
import { NonEpubReaderLayout } from './NonEpubReaderLayout.tsx'

/**
 * `memo` compares the props by identity, so EmbeddedBookReader keeps `embedded` and `onLocated`
 * stable between its renders. A changed `locate` or `active` still gets through.
 */
export const BookReaderView = memo(function BookReaderView(props: ReaderControllerInput) {
  const { t } = useTranslation('reader')
  const vm = useReaderController(props)
  // Tested before the empty book below, or a source that is not in the library would stay blank
  // instead of showing a message.
  if (vm.bookMissing) return <EmptyState className="flex-1 pb-24" title={t('page.bookMissing')} />
  if (!vm.book) return null // the library is still being read
  if (vm.book.format !== 'epub') return <NonEpubReaderLayout vm={vm} book={vm.book} />
  if (vm.source) return <EpubReaderLayout vm={vm} book={vm.book} />
  return <EmptyState className="flex-1 pb-24" title={t('page.cannotOpen')} description={t('page.browserPreviewHint')} />
})
