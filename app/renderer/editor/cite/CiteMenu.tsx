// Cites a passage on a summary of the topic that the reader stands beside.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { useTranslation } from '../../i18n/index.ts'
import { EmptyState } from '../../ui/index.ts'

export interface CiteMenuProps {
  node: EditorNode
  /** The page of the topic beside which the reader stands. */
  topicRel: string | null | undefined
  onDone: () => void
}

export function CiteMenu(_: CiteMenuProps) {
  const { t } = useTranslation('app')
  return (
    <div className="w-70 rounded-menu bg-popover shadow-menu">
      <EmptyState title={t('notYet.title')} description={t('notYet.excerpts')} />
    </div>
  )
}
