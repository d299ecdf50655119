// A slot for the shell's map, which is always drawn into the slot that is on screen.

import { X } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { IconButton } from '../../ui/index.ts'

interface RelationMapContainerProps {
  /** Gets the element when it appears, and null when it goes. */
  onContainer(element: HTMLElement | null): void
  onClose?: (() => void) | undefined
  /** The height that is kept before the map is there and while it covers the window, so that nothing below jumps. */
  height: number
}

export function RelationMapContainer({ onContainer, onClose, height }: RelationMapContainerProps) {
  const { t } = useTranslation('map')
  return (
    <div className="relative isolate w-full">
      <div ref={onContainer} style={{ minHeight: height }} />
      {onClose && (
        <IconButton size="sm" label={t('close')} onClick={() => onClose()} className="absolute top-1 right-9 z-sticky">
          <X />
        </IconButton>
      )}
    </div>
  )
}
