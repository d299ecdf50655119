// The files of the next message, and the notice about those that were refused or that the chosen model cannot read.

import { modelCanRead } from '@quillmere/core/agent/attachments.ts'
import { TriangleAlert, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Attachment,
  AttachmentContent,
  AttachmentDescription,
  AttachmentMedia,
  Button,
  cn,
  focusRing,
  Hint,
  IconButton,
  Notice,
  Spinner,
  Truncate,
} from '../../ui/index.ts'
import { AGENT_MODEL_LABELS, unreadableReason } from '../agentModels.ts'
import { clearRejects, removeDraft } from '../attachments/drafts.ts'
import { chooseModel } from '../conversation.ts'
import { type DraftAttachment, focusComposer, setPreview, useAgentStore } from '../useAgentStore.ts'
import { fileKindIcon } from './UserMessage.tsx'

const KIB = 1024
const MIB = 1024 * KIB

/**
 * Whether the model can read a draft is worked out on each render and not stored in the draft, so
 * choosing another model updates the marks at once.
 */
export function DraftAttachmentList() {
  const { t } = useTranslation('agent')
  const drafts = useAgentStore((state) => state.drafts)
  const model = useAgentStore((state) => state.model)
  const list = useRef<HTMLUListElement>(null)
  // Starts at the current count, so drafts that already exist on mount cause no scrolling.
  const seen = useRef(drafts.length)
  useEffect(() => {
    // Only a growing count scrolls to the end. Removing a draft leaves the list where it is.
    if (drafts.length > seen.current) list.current?.scrollTo({ left: list.current.scrollWidth, behavior: 'smooth' })
    // Has to follow the comparison, and has to run after removals too: going from 3 drafts to 2
    // and back to 3 scrolls, because the count seen has dropped to 2.
    seen.current = drafts.length
  }, [drafts.length])

  // This return comes after the hooks, since React needs the same hooks in the same order on each
  // render.
  if (drafts.length === 0) return null
  return (
    <ul ref={list} aria-label={t('attach.list')} className="flex gap-2 overflow-x-auto px-2 pt-2">
      {drafts.map((draft) => {
        const reason = modelCanRead(model, draft.kind) ? null : unreadableReason(draft.kind, AGENT_MODEL_LABELS[model])
        // An unreadable draft counts as an error whatever its upload status. That state also keeps
        // the remove button visible without hovering.
        return (
          <li key={draft.key} data-state={reason ? 'error' : draft.status} className="group relative shrink-0">
            {draft.kind === 'image' ? <ImageTile draft={draft} reason={reason} /> : <FileCard draft={draft} />}
            <IconButton
              label={t('attach.remove', { name: draft.name })}
              hintSide="top"
              variant="outline"
              size="xs"
              onClick={() => {
                // The button that was clicked disappears with its draft, so the focus moves to the
                // composer.
                removeDraft(draft.key)
                focusComposer()
              }}
              className="absolute -top-1 -right-1 rounded-full opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 group-data-[state=error]:opacity-100"
            >
              <X className="size-3" />
            </IconButton>
          </li>
        )
      })}
    </ul>
  )
}

/**
 * The notice joins two sources: the stored rejects, which can be dismissed, and drafts that the
 * current model cannot read. The latter are derived from the store, so dismissing could not remove
 * them, and the close button is left out while there are any.
 */
export function AttachmentNotice() {
  const { t } = useTranslation('agent')
  const rejects = useAgentStore((state) => state.rejects)
  const model = useAgentStore((state) => state.model)
  // The selector returns a boolean, so a change in a draft's upload status does not by itself
  // redraw the notice through it.
  const hasUnreadable = useAgentStore((state) => state.drafts.some(({ kind }) => !modelCanRead(state.model, kind)))
  if (rejects.length === 0 && !hasUnreadable) return null

  // Switching models is also offered when an image was rejected and the current model cannot read
  // images. If the model can read them, the image was refused for some other reason and the button
  // would not help.
  const wantsImages = hasUnreadable || (rejects.some(({ kind }) => kind === 'image') && !modelCanRead(model, 'image'))
  // Two equal lines, such as the same file refused twice for the same reason, are merged by the
  // `Set` below, which also keeps the React keys unique.
  const lines = [
    ...(hasUnreadable ? [t('attach.redImages', { model: AGENT_MODEL_LABELS[model] })] : []),
    ...rejects.map(({ name, reason }) => t('attach.rejected', { name, reason })),
  ]

  function dismiss(): void {
    clearRejects()
    focusComposer()
  }

  const toFlash = (
    <Button
      variant="outline"
      size="sm"
      className="ml-3.5"
      onClick={() => {
        // This clears only the rejects. The line about unreadable drafts stays until the store
        // holds a model that can read them.
        dismiss()
        void chooseModel('deepseek-flash')
      }}
    >
      {t('attach.toFlash')}
    </Button>
  )
  return (
    <div className="relative">
      <Notice tone={hasUnreadable ? 'danger' : 'warn'} actions={wantsImages && toFlash} className="py-2 pr-9">
        <ul className="wrap-anywhere max-h-28 overflow-y-auto text-small leading-5.5">
          {[...new Set(lines)].map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </Notice>
      {!hasUnreadable && (
        <IconButton label={t('attach.dismiss')} size="xs" className="absolute top-2.25 right-2" onClick={dismiss}>
          <X />
        </IconButton>
      )}
    </div>
  )
}

/**
 * Sizes below 1 MiB are rounded to whole KB with a minimum of 1, so 0 bytes gives "1 KB" and 1536
 * gives "2 KB". From 1 MiB on there is one decimal: 1572864 gives "1.5 MB".
 */
export function formatAttachmentSize(bytes: number): string {
  return bytes >= MIB ? `${(bytes / MIB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / KIB))} KB`
}

/** An image of the next message. `reason` says why the chosen model cannot see it. */
function ImageTile({ draft: { name, preview, status }, reason }: { draft: DraftAttachment; reason: string | null }) {
  const { t } = useTranslation('agent')
  // The button is marked with `aria-disabled` and not `disabled`, so it can still take focus and
  // show the reason in its hint. The click handler therefore has to check this value itself.
  const canOpen = preview !== undefined && reason === null
  return (
    <Hint text={reason ?? name} side="top">
      <button
        type="button"
        aria-label={t('attach.view', { name })}
        aria-disabled={!canOpen}
        onClick={() => canOpen && setPreview({ src: preview, name })}
        className={cn(
          'grid size-14.5 cursor-default place-items-center overflow-hidden rounded-menu border bg-wash *:[grid-area:1/1]',
          reason ? 'border-danger text-danger' : 'border-line text-ink-3',
          canOpen && 'cursor-zoom-in',
          focusRing,
        )}
      >
        {preview && <img src={preview} alt="" className={cn('size-14 object-cover', reason && 'opacity-25')} />}
        {reason ? (
          <TriangleAlert className="relative" />
        ) : (
          status !== 'done' && <Spinner label={t('attach.uploading')} />
        )}
      </button>
    </Hint>
  )
}

/**
 * The size is shown only once the status is done, and a missing `att` counts as 0 bytes. Before
 * that, any status other than uploading is described as converting.
 */
function FileCard({ draft: { name, kind, status, att } }: { draft: DraftAttachment }) {
  const { t } = useTranslation('agent')
  const Icon = fileKindIcon(kind)
  return (
    <Attachment className="w-46">
      <AttachmentMedia>{status === 'done' ? <Icon /> : <Spinner />}</AttachmentMedia>
      <AttachmentContent>
        <Truncate text={name} />
        <AttachmentDescription>
          {status === 'done'
            ? `${t(`attach.kind.${kind}`)} · ${formatAttachmentSize(att?.size ?? 0)}`
            : t(status === 'uploading' ? 'attach.uploading' : 'attach.converting')}
        </AttachmentDescription>
      </AttachmentContent>
    </Attachment>
  )
}
