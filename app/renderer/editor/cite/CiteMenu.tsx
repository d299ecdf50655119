// Picks the summary that a passage is cited in: one of the topic's, a new one, or outside a topic a recent one.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { Plus } from 'lucide-react'
import { type CSSProperties, useMemo, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { finishBeforeEnding } from '../../platform/index.ts'
import { focusRingInside, menuLabel, menuLine, menuRow } from '../../ui/classes.ts'
import { cn } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { pageTypeDotClass } from '../../wiki/pages/pageTypeStyles.ts'
import { topicOutputs } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { useOpenPage } from './useOpenPage.ts'

/**
 * Applies to the recent summaries only; a topic shows all of its own.
 */
export const CITE_RECENT_LIMIT = 8
export const CITE_MENU_WIDTH = 280

const row = cn(menuRow, focusRingInside, 'enabled:hover:bg-hover disabled:text-ink-4')

/** The code for citing is loaded on first use, so that opening a reader does not load the editor library. */
const loadCiting = () => import('./citeIntoPages.ts')

export interface CiteMenuProps {
  node: EditorNode
  /** The topic in which the user is reading or writing. */
  topicRel?: string | null | undefined
  /** The page that the passage comes from. */
  excludeRel?: string
  /** Called when the menu is done, after a failure too. */
  onDone(): void
  className?: string
  /**
   * Spread after the width, so a width given here replaces CITE_MENU_WIDTH.
   */
  style?: CSSProperties
}

/**
 * A click starts the citing at once and gives its promise to `run`, which handles waiting,
 * messages and closing in the same way for an existing and a new summary.
 */
export function CiteMenu({ node, topicRel, excludeRel, onDone, className, style }: CiteMenuProps) {
  const { t } = useTranslation('editor')
  const index = useWikiIndexStore((state) => state.index)
  const openPage = useOpenPage(null)
  const [isBusy, setBusy] = useState(false)
  // A path counts as a topic only if the index knows it as a page of type 'question'. Otherwise
  // the menu falls back to recent summaries and offers no new one.
  const topic = topicRel && index.byRel.get(topicRel)?.type === 'question' ? topicRel : null
  // The page that the passage comes from is left out, so it cannot be cited in itself. This
  // happens after the limit: if it is among the eight recent ones, seven rows remain.
  const summaries = useMemo(
    () => (topic ? topicOutputs(index, topic) : recentSummaries(index)).filter(({ rel }) => rel !== excludeRel),
    [index, topic, excludeRel],
  )

  async function run(cite: Promise<{ rel: string; notice: string }>): Promise<void> {
    // Turns off the rows until the work is done, so a second click cannot add the citation twice.
    setBusy(true)
    // The work has already begun, so the function returns the same promise and does not start it
    // again.
    const stopFinishing = finishBeforeEnding(() => cite)
    try {
      const { rel, notice } = await cite
      // Where pages cannot be opened, `openPage` is empty and the message has no button.
      toast.success(notice, { action: openPage && { label: t('cite.view'), onClick: () => openPage(rel) } })
    } catch (error) {
      // The error ends here, so the lines below run after a failure as well, and the caller need
      // not catch anything.
      toast.error(errorMessageOr(error, t('cite.failed')))
    }
    stopFinishing()
    onDone()
  }

  async function citeIn({ rel, title }: WikiPageEntry) {
    // Loading the code is part of the promise, so a failed load is reported in the same way as a
    // failed citation.
    await (await loadCiting()).appendCitation(rel, node)
    return { rel, notice: t('cite.addedTo', { title: shortened(title, NOTICE_TITLE_LENGTH.long) }) }
  }

  // The path comes as a parameter because the prop of the same name may be missing or may not be a
  // topic; the button passes the checked one.
  async function citeInNewSummary(topicRel: string) {
    const rel = await (await loadCiting()).createSummaryWithCitation(topicRel, node)
    // The index is read from the store again, since the one from the render is older than the new
    // page. If the page is not listed yet, a general title is used.
    const title = useWikiIndexStore.getState().index.byRel.get(rel)?.title ?? t('cite.newSummaryTitle')
    return { rel, notice: t('cite.createdAndCited', { title: shortened(title, NOTICE_TITLE_LENGTH.long) }) }
  }

  return (
    <div
      role="menu"
      aria-label={t('cite.menuLabel')}
      className={cn('rounded-menu bg-popover p-1 font-sans text-popover-foreground text-ui shadow-menu', className)}
      style={{ width: CITE_MENU_WIDTH, ...style }}
      onMouseDown={keepFocus}
    >
      <div className={menuLabel}>{t(topic ? 'cite.toTopicSummary' : 'cite.toSummary')}</div>
      <div className="max-h-60 overflow-y-auto overscroll-contain">
        {summaries.map((summary, place) => (
          <button
            key={summary.rel}
            type="button"
            role="menuitem"
            className={row}
            disabled={isBusy}
            onClick={() => run(citeIn(summary))}
          >
            <span className={cn(pageTypeDotClass('output'), 'mx-[4.5px]')} />
            <span title={summary.title} className="flex-1 truncate">
              {summary.title}
            </span>
            {place === 0 && <span className="shrink-0 text-ink-3 text-small">{t('cite.recent')}</span>}
          </button>
        ))}
      </div>
      {!topic && summaries.length === 0 && <p className="px-2 py-1.5 text-ink-3">{t('cite.noSummaries')}</p>}
      {topic && summaries.length > 0 && <hr className={cn(menuLine, 'border-0')} />}
      {topic && (
        <button
          type="button"
          role="menuitem"
          className={row}
          disabled={isBusy}
          onClick={() => run(citeInNewSummary(topic))}
        >
          <Plus />
          {t('cite.newSummaryAndCite')}
        </button>
      )}
    </div>
  )
}

/**
 * Sorts the newest first. A page without a time counts as 0, so times of 300, none and 500 come
 * out as 500, 300, none. The filter has made a new array, so sorting it leaves the order of the
 * index alone.
 */
function recentSummaries({ byRel }: WikiIndex): WikiPageEntry[] {
  return [...byRel.values()]
    .filter(({ type }) => type === 'output')
    .sort((a, b) => (b.mtimeMs ?? 0) - (a.mtimeMs ?? 0))
    .slice(0, CITE_RECENT_LIMIT)
}
