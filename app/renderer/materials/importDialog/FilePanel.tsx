// One large button that opens the system's dialog, and shows where dropped files will go.

import { FilePlus } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { Badge, Button, cn } from '../../ui/index.ts'

/**
 * Draws the button for choosing files; these names are merely shown as badges on it and do not
 * limit what can be chosen.
 */
const FORMATS = ['EPUB', 'PDF', 'TXT', 'MP4', 'MP3']

export function FilePanel({
  busy,
  isDropTarget,
  onChoose,
}: {
  /**
   * Changes the caption to the importing text and is passed on to the button.
   */
  busy: boolean
  /**
   * Changes the look alone: a solid border and a ring. The drop itself is not handled here.
   */
  isDropTarget: boolean
  onChoose: () => void
}) {
  const { t } = useTranslation('import')
  return (
    <Button
      variant="outline"
      busy={busy}
      onClick={onChoose}
      className={cn(
        'size-full flex-col gap-2.5 border-edge border-dashed bg-wash [&>svg]:text-primary',
        isDropTarget && 'border-primary border-solid ring-3 ring-accent-soft',
      )}
    >
      <FilePlus className="size-5" />
      <span className="font-semibold text-title">{busy ? t('modal.importing') : t('modal.clickToChoose')}</span>
      <span className="flex gap-1.5">
        {FORMATS.map((format) => (
          <Badge key={format} variant="secondary">
            {format}
          </Badge>
        ))}
      </span>
    </Button>
  )
}
