// The book's table of contents, over the right side of the reader and above the assistant. A press anywhere else
// closes it.

import { X } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import type { TocEntry } from '../../library/book.ts'
import { flattenToc } from '../../library/toc.ts'
import { IconButton } from '../../ui/index.ts'
import { TocTree } from './TocTree.tsx'
import { useOutsidePress } from './useOutsidePress.ts'

export interface TocPanelProps {
  toc: readonly TocEntry[]
  /**
   * The address to mark as current. With null, or an address that no entry has, nothing is marked
   * and the list does not scroll by itself.
   */
  activeHref: string | null
  onSelect: (href: string) => void
  onClose: () => void
}

/**
 * Flattens the nested entries into rows and leaves drawing and keys to TocTree. onClose is called
 * from three places: the button in the header, a press outside the panel, and TocTree after an
 * entry with a link is chosen.
 */
export function TocPanel({ toc, activeHref, onSelect, onClose }: TocPanelProps) {
  const { t } = useTranslation(['reader', 'agent'])
  const panel = useRef<HTMLElement>(null)
  // Flattened again only for another toc, so a new activeHref alone hands the same array to
  // TocTree.
  const rows = useMemo(() => flattenToc(toc), [toc])
  // The ref tells the hook what counts as inside; the callback gets the pressed element and may
  // still keep the panel open.
  useOutsidePress(panel, (target) => {
    // The button that opened the panel closes it by itself.
    if (!target.closest('[data-toc-trigger]')) onClose()
  })

  return (
    <nav
      ref={panel}
      aria-label={t('toc.title')}
      data-wheel-passthrough
      className="absolute top-2 right-3 z-30 flex max-h-[calc(100%-104px)] w-75 max-w-[calc(100%-24px)] flex-col rounded-dialog bg-popover pb-2.5 text-popover-foreground text-ui shadow-menu transition-[opacity,translate] duration-150 ease-out starting:-translate-y-1 starting:opacity-0"
    >
      <div className="-mb-1 flex h-12 shrink-0 items-center justify-between pr-2 pl-4">
        <h2 className="font-semibold">{t('toc.title')}</h2>
        <IconButton size="sm" label={t('agent:close')} onClick={onClose}>
          <X />
        </IconButton>
      </div>
      {rows.length === 0 ? (
        <p className="px-4 pb-2 text-ink-3 text-small">{t('toc.empty')}</p>
      ) : (
        <TocTree rows={rows} activeHref={activeHref} onSelect={onSelect} onClose={onClose} />
      )}
    </nav>
  )
}
