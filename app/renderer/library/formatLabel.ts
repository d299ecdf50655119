// What the interface calls a kind of source.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import { i18n } from '../i18n/index.ts'

const FORMAT_LABELS: Record<BookFormat, () => string> = {
  article: () => i18n.t('materials:format.article'),
  transcript: () => i18n.t('materials:format.transcript'),
  epub: () => 'EPUB',
  pdf: () => 'PDF',
}

/** Returns "Source" for a format that only a newer release knows. */
export function formatLabel(format: string): string {
  return FORMAT_LABELS[format as BookFormat]?.() ?? i18n.t('reader:docHead.sourceFallback')
}
