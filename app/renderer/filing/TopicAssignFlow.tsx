// Puts sources into a topic.

import { useTranslation } from '../i18n/index.ts'
import { Dialog, DialogContent, DialogHeader, DialogTitle, EmptyState } from '../ui/index.ts'

export interface TopicAssignFlowProps {
  /** Open while there are any. */
  bookIds: readonly string[] | null
  onOpenChange: (open: boolean) => void
}

export function TopicAssignFlow({ bookIds, onOpenChange }: TopicAssignFlowProps) {
  const { t } = useTranslation(['topics', 'app', 'agent'])
  return (
    <Dialog open={bookIds !== null} onOpenChange={(open) => onOpenChange(open)}>
      <DialogContent closeLabel={t('agent:close')}>
        <DialogHeader>
          <DialogTitle>{t('assign.title')}</DialogTitle>
        </DialogHeader>
        <EmptyState title={t('app:notYet.title')} description={t('app:notYet.topics')} />
      </DialogContent>
    </Dialog>
  )
}
