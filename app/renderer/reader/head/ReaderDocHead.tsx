// The head of an open source: who wrote it, which topics it belongs to, and the reading tools.

import { TableOfContents } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { formatLabel } from '../../library/formatLabel.ts'
import { IconButton } from '../../ui/index.ts'
import type { EmbeddedReader } from '../types.ts'
import { BookTopics } from './BookTopics.tsx'
import { DocHeadBar, DocHeadSettingsButton, FocusModeButton } from './DocHeadBar.tsx'

export interface ReaderDocHeadProps {
  book: Book
  /**
   * Carries the topic beside which the source is open, and the state of the focus mode with its
   * toggle.
   */
  embedded: EmbeddedReader
  /** The button for the contents, in sources that have some. */
  toc?: { open: boolean; onToggle: () => void }
  /**
   * Without it the bar has no settings button.
   */
  onOpenSettings?: (() => void) | undefined
  className?: string
}

/**
 * Fills the two sides of `DocHeadBar`. A blank author is dropped from the lead, so that it reads
 * “EPUB” and not “ · EPUB”; `BookTopics` continues the line with the same separator. A missing
 * `topicRel` is passed on as null, which `BookTopics` takes as a source without a current topic.
 */
export function ReaderDocHead({ book, embedded, toc, onOpenSettings, className }: ReaderDocHeadProps) {
  const { t } = useTranslation('reader')
  return (
    <DocHeadBar
      className={className}
      left={
        <BookTopics
          lead={[book.author.trim(), formatLabel(book.format)].filter(Boolean).join(' · ')}
          bookId={book.id}
          currentRel={embedded.topicRel ?? null}
          onOpenTopic={embedded.onOpenTopic}
        />
      }
      tools={
        <>
          {toc && (
            <IconButton size="sm" data-toc-trigger label={t('toc.title')} pressed={toc.open} onClick={toc.onToggle}>
              <TableOfContents />
            </IconButton>
          )}
          {onOpenSettings && <DocHeadSettingsButton onClick={onOpenSettings} />}
          <FocusModeButton focused={embedded.focused} onToggle={embedded.onToggleFocus} />
        </>
      }
    />
  )
}
