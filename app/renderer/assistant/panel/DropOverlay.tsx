// Files that are dragged onto the panel become attachments of the next message.

import {
  type AgentModelId,
  type AttachmentKind,
  attachmentKind,
  modelCanRead,
} from '@quillmere/core/agent/attachments.ts'
import { Ban, Paperclip } from 'lucide-react'
import { type DragEvent, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import { carriesFiles } from '../../widgets/carriesFiles.ts'
import { AGENT_MODEL_LABELS, unreadableReason } from '../agentModels.ts'
import { setView } from '../conversation.ts'
import { useAgentStore } from '../useAgentStore.ts'
import { attachFiles } from './attachFiles.ts'

export function useAttachmentDrop() {
  const [drag, setDrag] = useState<{ blocked: AttachmentKind | null } | null>(null)
  // The browser also reports entering and leaving for each child element, so they are counted.
  const entered = useRef(0)
  const dropTarget = {
    onDragEnter(event: DragEvent) {
      if (!carriesFiles(event)) return
      event.preventDefault()
      entered.current++
      setDrag({ blocked: blockedKind(event.dataTransfer, useAgentStore.getState().model) })
    },
    onDragOver(event: DragEvent) {
      if (carriesFiles(event)) event.preventDefault()
    },
    onDragLeave() {
      entered.current = Math.max(0, entered.current - 1)
      if (entered.current === 0) setDrag(null)
    },
    onDrop(event: DragEvent) {
      if (!carriesFiles(event)) return
      event.preventDefault()
      entered.current = 0
      setDrag(null)
      setView('chat')
      void attachFiles(event.dataTransfer.files)
    },
  }
  return { drag, dropTarget }
}

export function DropOverlay({ blocked }: { blocked: AttachmentKind | null }) {
  const { t } = useTranslation('agent')
  const model = useAgentStore((state) => state.model)
  const Icon = blocked ? Ban : Paperclip
  return (
    <div className="pointer-events-none absolute inset-0 z-sticky flex bg-paper p-2">
      <div
        className={cn(
          'flex flex-1 flex-col items-center justify-center rounded-menu border-2 px-6 text-center',
          blocked ? 'border-danger bg-danger-soft text-danger' : 'border-accent bg-accent-soft text-accent',
        )}
      >
        <Icon className="size-6" />
        <p className="mt-3 font-semibold text-title">
          {blocked ? unreadableReason(blocked, AGENT_MODEL_LABELS[model]) : t('attach.dropHere')}
        </p>
        <p className="mt-1.5 text-ink-2 text-small">
          {t(model === 'deepseek-flash' ? 'attach.canReadFlash' : 'attach.canReadPro')}
        </p>
      </div>
    </div>
  )
}

/**
 * Returns the first dragged file's kind if the model can read none of the files, otherwise null. Before the drop only
 * their types are known, not their names, and a file of an unknown type may be readable.
 */
function blockedKind({ items }: DataTransfer, model: AgentModelId): AttachmentKind | null {
  const kinds = [...items].filter(({ kind }) => kind === 'file').map(({ type }) => attachmentKind('', type))
  return kinds.every((kind) => kind !== 'other' && !modelCanRead(model, kind)) ? (kinds[0] ?? null) : null
}
