// The actions for all selected sources at once.

import { FolderInput, Trash2 } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { BulkActionBar, BulkButton } from '../widgets/BulkActionBar.tsx'
import { BULK_TOPIC_BUTTON } from './TopicPopover.tsx'

export interface BulkBarProps {
  /**
   * True while the topic popover is open. It is only announced, through `aria-expanded`.
   */
  isPicking: boolean
  onPickTopic: () => void
  /**
   * Disables deletion alone: a topic can still be assigned to the selection.
   */
  canDelete: boolean
  onDelete: () => void
  onClear: () => void
}

/**
 * Holds no state: the selection and the popover belong to the caller. `BULK_TOPIC_BUTTON` is the
 * id that the popover's file exports for this button, so keep it here.
 */
export function BulkBar({ isPicking, onPickTopic, canDelete, onDelete, onClear }: BulkBarProps) {
  const { t } = useTranslation('materials')
  return (
    <BulkActionBar label={t('page.bulkActions')} clearLabel={t('page.clearSelection')} onClear={onClear}>
      <BulkButton id={BULK_TOPIC_BUTTON} aria-haspopup="dialog" aria-expanded={isPicking} onClick={onPickTopic}>
        <FolderInput />
        {t('actions.assignTopic')}
      </BulkButton>
      <BulkButton variant="destructive-ghost" disabled={!canDelete} onClick={onDelete}>
        <Trash2 />
        {t('page.delete')}
      </BulkButton>
    </BulkActionBar>
  )
}
