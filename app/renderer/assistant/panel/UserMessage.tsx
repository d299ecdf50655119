// One of the user's messages in the transcript: its quote, images and files, then the text as it was typed.

import type { AgentAttachment, AttachmentKind } from '@quillmere/core/agent/attachments.ts'
import { Book, File, FileText, type LucideIcon, Quote } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, focusRing, Hint, Tooltip, TooltipContent, TooltipTrigger } from '../../ui/index.ts'
import { openAgentAttachment } from '../agentClient.ts'
import type { BlockOf } from '../chatBlocks.ts'
import { setPreview } from '../useAgentStore.ts'

/**
 * Each part is drawn only when it has content, so a message of files alone gets no empty text
 * bubble. Missing `images` and `files` become empty arrays, which is what lets the length checks
 * below run without a guard.
 */
export function UserMessage({ block: { text, quote, images = [], files = [] } }: { block: BlockOf<'user'> }) {
  return (
    <div className="flex flex-col items-end gap-2 transition-opacity duration-150 ease-out starting:opacity-0">
      {quote && <MessageQuote text={quote.text} />}
      {images.length > 0 && <MessageImages images={images} />}
      {files.length > 0 && (
        <div className="flex max-w-full flex-wrap justify-end gap-1.5">
          {files.map((file) => (
            <FileChip key={file.id} file={file} />
          ))}
        </div>
      )}
      {text && (
        <p className="wrap-anywhere max-w-4/5 whitespace-pre-wrap rounded-dialog rounded-br-badge bg-accent-soft px-3 py-2">
          {text}
        </p>
      )}
    </div>
  )
}

/**
 * The composer's file cards use this too, so a kind keeps the same icon before and after it is
 * sent. Any kind other than epub and text gets the plain file icon.
 */
export function fileKindIcon(kind: AttachmentKind): LucideIcon {
  return kind === 'epub' ? Book : kind === 'text' ? FileText : File
}

/**
 * The quote is cut to one line until it is clicked, and a second click folds it again. The state
 * lives only in this component, so a newly mounted quote starts closed.
 */
function MessageQuote({ text }: { text: string }) {
  const { t } = useTranslation('agent')
  const [isOpen, setIsOpen] = useState(false)
  // The tooltip only offers to expand the quote, so it is switched off while the quote is open.
  return (
    <Tooltip disabled={isOpen}>
      <TooltipTrigger
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className={cn(
          'flex max-w-9/10 cursor-default gap-1.5 rounded-badge text-left text-ink-3 text-small leading-5 transition-colors duration-120 hover:text-ink',
          focusRing,
        )}
      >
        <Quote className="mt-1 size-3" />
        <span className={isOpen ? 'wrap-anywhere min-w-0 whitespace-pre-wrap' : 'truncate'}>{text}</span>
      </TooltipTrigger>
      <TooltipContent side="top">{t('quote.expand')}</TooltipContent>
    </Tooltip>
  )
}

/**
 * A single image keeps its proportions within a maximum size, while two or more become equal,
 * cropped squares. A click passes the image to `setPreview`.
 */
function MessageImages({ images }: { images: string[] }) {
  const { t } = useTranslation('agent')
  return (
    <div className="flex flex-wrap justify-end gap-1.5">
      {images.map((src, index) => {
        // The index starts at 0, so the first image is given n = 1. The name is also the React
        // key, so the translated text has to contain the number, or several images would share one
        // key.
        const name = t('attach.imageN', { n: index + 1 })
        return (
          <button
            key={name}
            type="button"
            aria-label={t('attach.view', { name })}
            onClick={() => setPreview({ src, name })}
            className={cn('cursor-zoom-in overflow-hidden rounded-menu border border-line', focusRing)}
          >
            <img src={src} alt={name} className={images.length > 1 ? 'size-24 object-cover' : 'max-h-55 max-w-55'} />
          </button>
        )
      })}
    </div>
  )
}

/**
 * Opening the file is asynchronous. A failure is caught and logged as a warning, so it does not
 * become an unhandled rejection.
 */
function FileChip({ file: { kind, name, path } }: { file: AgentAttachment }) {
  const { t } = useTranslation('agent')
  const Icon = fileKindIcon(kind)
  // The visible name may be truncated, so the same full label serves both the hint and screen
  // readers.
  const label = t('attach.openFile', { name })
  return (
    <Hint text={label} side="top">
      <Button
        variant="outline"
        size="sm"
        aria-label={label}
        onClick={() => openAgentAttachment(path).catch((error) => console.warn('[agent]', error))}
        className="max-w-64 rounded-menu border-line"
      >
        <Icon className="size-3.5 text-ink-3" />
        <span className="truncate">{name}</span>
      </Button>
    </Hint>
  )
}
