// A cover over the pages while the window changes its size, because the text follows a moment later.

import { useTranslation } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import type { ResizeOverlayStyle } from '../types.ts'

/**
 * Stays in the page while nothing is resized, since an element that is removed could not fade out.
 * Visibility is part of the transition, so the cover remains visible until its 220 ms are over. It
 * lets the pointer through at all times.
 */
export function ReflowOverlay({ isResizing, style }: { isResizing: boolean; style: ResizeOverlayStyle }) {
  const { t } = useTranslation('app')
  return (
    <div
      aria-hidden={!isResizing}
      className={cn(
        'pointer-events-none absolute inset-0 z-18 transition-[opacity,visibility]',
        isResizing ? 'visible opacity-100 duration-180' : 'invisible opacity-0 duration-220',
      )}
      style={{ backdropFilter: style.backdrop, background: style.bg }}
    >
      <div
        className="absolute bottom-10.5 left-1/2 -translate-x-1/2 rounded-full border px-3.5 py-1 text-small"
        style={{ color: style.pillColor, background: style.pillBg, borderColor: style.pillBorder }}
      >
        {t('resize.relayout')}
      </div>
    </div>
  )
}
