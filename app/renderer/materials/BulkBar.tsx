// What can be done with all selected sources at once.

import { FolderInput, Trash2, X } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { Button, FloatingBar, IconButton, Separator } from '../ui/index.ts'
import { BULK_TOPIC_BUTTON } from './TopicPopover.tsx'

export interface BulkBarProps {
  isPicking: boolean
  onPickTopic: () => void
  onDelete: () => void
  onClear: () => void
}

export function BulkBar({ isPicking, onPickTopic, onDelete, onClear }: BulkBarProps) {
  const { t } = useTranslation('materials')
  return (
    <FloatingBar label={t('page.bulkActions')}>
      <Button
        variant="ghost"
        size="sm"
        id={BULK_TOPIC_BUTTON}
        aria-haspopup="dialog"
        aria-expanded={isPicking}
        onClick={onPickTopic}
        className="h-8 text-ink"
      >
        <FolderInput />
        {t('actions.assignTopic')}
      </Button>
      <Button variant="destructive-ghost" size="sm" onClick={onDelete} className="h-8">
        <Trash2 />
        {t('page.delete')}
      </Button>
      <Separator orientation="vertical" className="my-1.5" />
      <IconButton label={t('page.clearSelection')} onClick={onClear}>
        <X />
      </IconButton>
    </FloatingBar>
  )
}
