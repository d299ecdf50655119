// The summaries that cite a page, folded away under its text.

import { ChevronRight } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { Button, Collapsible, CollapsibleContent, CollapsibleTrigger, cn, focusRingInside } from '../ui/index.ts'
import { pageTypeDotClass } from '../wiki/pages/pageTypeStyles.ts'
import type { WikiIndex, WikiPageEntry } from '../wiki/wikiIndex.ts'
import { linkingPages } from './relatedPages.ts'

interface OutputCitationsListProps {
  page: WikiPageEntry
  index: WikiIndex
  onOpenPage(rel: string): void
}

/**
 * Works out the citing pages from the index at each render, also while the list is folded, because
 * their number decides whether there is anything to unfold. It changes nothing itself: a click
 * hands the path of the summary to `onOpenPage`.
 */
export function OutputCitationsList({ page, index, onOpenPage }: OutputCitationsListProps) {
  const { t } = useTranslation('editor')
  // Of the pages that link here only those of type 'output' count. If a concept and two outputs
  // link to the page, two rows are shown.
  const summaries = linkingPages(index, page.rel).filter(({ type }) => type === 'output')
  // Without summaries the trigger is left out too, so no label opens onto an empty list. The
  // return stands below the hook, which must run at every render.
  if (summaries.length === 0) return null

  return (
    <Collapsible className="-mx-2">
      <CollapsibleTrigger
        render={<Button variant="ghost" size="sm" className="group px-2 aria-expanded:not-hover:bg-transparent" />}
      >
        <ChevronRight className="size-3.5 transition-transform duration-150 group-aria-expanded:rotate-90" />
        {t('outputCitations.label')}
      </CollapsibleTrigger>
      <CollapsibleContent>
        <ul className="pt-1">
          {summaries.map(({ rel, title, type }) => (
            <li key={rel}>
              <button
                type="button"
                title={rel}
                className={cn(
                  'flex h-8 w-full items-center gap-2.5 rounded-control px-3 hover:bg-hover active:bg-press',
                  focusRingInside,
                )}
                onClick={() => onOpenPage(rel)}
              >
                <span className={pageTypeDotClass(type)} />
                <span className="truncate font-medium font-serif text-title">{title}</span>
              </button>
            </li>
          ))}
        </ul>
      </CollapsibleContent>
    </Collapsible>
  )
}
