// A page of the wiki that is not a topic, opened on its own. The user can also edit its markdown source.

import { lineBreakOf } from '@quillmere/core/lineBreakOf.ts'
import { Code } from 'lucide-react'
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { PageReadingView, type PageReadingViewProps } from '../../documents/PageReadingView.tsx'
import { SaveStateLabel } from '../../documents/page/SaveStateLabel.tsx'
import { UnsavedTextBanner } from '../../documents/page/UnsavedTextBanner.tsx'
import type { PageDocument } from '../../documents/page/usePageDocument.ts'
import { replaceFieldText } from '../../editor/replaceFieldText.ts'
import { wordEnd } from '../../editor/wordEnd.ts'
import { useTranslation } from '../../i18n/index.ts'
import { finishBeforeEnding } from '../../platform/ending.ts'
import { EmptyState, IconButton } from '../../ui/index.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { BackHeader, PagePlaceholder, useWikiRoute } from './useWikiRoute.tsx'

interface PlainPageProps extends Pick<PageReadingViewProps, 'onOpenPage' | 'onOpenBook'> {
  rel: string
  onBack(): void
}

export function PlainPage({ rel, onBack, onOpenPage, onOpenBook }: PlainPageProps) {
  const { t } = useTranslation('page')
  const { document, index, entry, isReady, saveFirst } = useWikiRoute(rel)
  const [showsSource, setShowsSource] = useState(false)

  const isDeleted = entry === null && document.isFileGone && !document.unsaved

  function content() {
    if (isDeleted) return <EmptyState title={t('peek.missing')} className="flex-1 pb-24" />
    if (!isReady) return <PagePlaceholder error={document.error} />
    if (showsSource) return <SourceText document={document} />
    return (
      <PageReadingView
        document={document}
        index={index}
        onOpenPage={onOpenPage}
        page={entry}
        onOpenBook={(...book) => saveFirst(t('topic.saveFailedBeforeRead'), () => onOpenBook(...book))}
      />
    )
  }

  return (
    <>
      <BackHeader title={showsSource ? rel : titleOfRel(rel)} onBack={onBack}>
        {isReady && !isDeleted && (
          <>
            <SaveStateLabel state={document.saveState} className="text-ink-3 text-small" />
            <IconButton
              label={showsSource ? t('topic.backToWysiwyg') : t('topic.editSource')}
              pressed={showsSource}
              onClick={() => setShowsSource(!showsSource)}
              className="-mr-2"
            >
              <Code />
            </IconButton>
          </>
        )}
      </BackHeader>
      {content()}
    </>
  )
}

function SourceText({ document }: { document: PageDocument }) {
  const { t } = useTranslation('page')
  const { showIn } = document
  const field = useRef<HTMLTextAreaElement>(null)
  const isComposing = useRef(false)
  // The field keeps its own text from here on: React would put the caret at the end of one that it sets.
  const [firstText] = useState(() => withLineFeeds(document.draft))

  function report({ value }: HTMLTextAreaElement): void {
    // A text area returns every line end as a line feed, so the page's own line ends are put back.
    document.setDraft(value.replaceAll('\n', lineBreakOf(document.content)))
  }
  /** The window or this view may be closed in the middle of a word. */
  const reportUnfinishedWord = useEffectEvent(() => {
    if (isComposing.current && field.current) report(field.current)
  })

  useLayoutEffect(() => {
    const unfinishedWord = () => (isComposing.current && field.current ? wordEnd(field.current) : null)
    function update({ body = '' }: { body?: string }): Promise<void> | null {
      const word = unfinishedWord()
      // A page's text ends with its last word, but the next one may need the blank that was just typed.
      const [blanks = ''] = /\s*$/.exec(field.current?.value ?? '') ?? []
      if (!word && field.current) replaceFieldText(field.current, withLineFeeds(body.trimEnd()) + blanks)
      return word
    }
    const stopShowing = showIn({ update, unfinishedWord })
    const stopFinishing = finishBeforeEnding(reportUnfinishedWord)
    return () => {
      reportUnfinishedWord()
      stopFinishing()
      stopShowing()
    }
  }, [showIn])

  return (
    <div className="flex min-h-0 flex-1 flex-col *:px-[max(var(--gutter),50%-380px)]">
      <div className="pt-4 empty:hidden">
        <UnsavedTextBanner page={document} />
      </div>
      <textarea
        ref={field}
        aria-label={t('topic.editSource')}
        spellCheck={false}
        defaultValue={firstText}
        onCompositionStart={() => {
          isComposing.current = true
        }}
        onCompositionEnd={(event) => {
          isComposing.current = false
          report(event.currentTarget)
        }}
        onKeyDown={(event) => event.key === 'Tab' && !event.shiftKey && event.preventDefault()}
        // The letters of a word that an input method is composing belong to the page only once the word has ended.
        onChange={(event) => isComposing.current || report(event.currentTarget)}
        className="flex-1 resize-none pt-8 pb-24 font-mono text-ui leading-6 outline-none"
      />
    </div>
  )
}

function withLineFeeds(text: string): string {
  return text.replaceAll('\r\n', '\n')
}
