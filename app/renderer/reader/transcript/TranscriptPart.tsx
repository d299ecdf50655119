// Some blocks of a transcript. The browser lays a part out when it comes near the view.

import { memo } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, focusRing } from '../../ui/index.ts'
import { formatTimecode, type TranscriptBlock } from './transcriptService.ts'

export interface TranscriptPartProps {
  blocks: readonly TranscriptBlock[]
  speakerBefore: number | null | undefined
  /** Which one is being spoken, -1 before the first. Null in all parts but that one. */
  active: number | null
}

export const TranscriptPart = memo(function TranscriptPart({ blocks, speakerBefore, active }: TranscriptPartProps) {
  const { t } = useTranslation('reader')
  const seekHere = t('transcript.seekHere')
  const reachable = active === null ? -1 : Math.max(active, 0)
  return (
    <div style={{ contentVisibility: 'auto', containIntrinsicBlockSize: `auto ${estimateHeight(blocks)}px` }}>
      {blocks.map(({ startMs, text, segIdxStart, speakerId }, index) => {
        const before = index === 0 ? speakerBefore : blocks[index - 1]?.speakerId
        const isActive = index === active
        return (
          <div key={segIdxStart} data-start={startMs} aria-current={isActive || undefined}>
            {speakerId !== null && speakerId !== before && (
              <p className="select-none px-3 pt-4 pb-1 text-ink-3 text-small">
                {t('transcript.speaker', { n: speakerId + 1 })}
              </p>
            )}
            <div
              className={cn(
                'flex items-baseline gap-3 rounded-menu px-3 py-1.5',
                isActive ? 'bg-warn-soft outline-1 outline-warn/40' : 'hover:bg-wash',
              )}
            >
              <button
                type="button"
                title={seekHere}
                tabIndex={index === reachable ? 0 : -1}
                className={cn(
                  'min-w-11 shrink-0 cursor-default select-none rounded-badge text-left text-ink-3 text-tiny tabular-nums hover:text-primary',
                  focusRing,
                )}
              >
                {formatTimecode(startMs)}
              </button>
              <p
                lang={isChinese(text) ? 'zh-CN' : 'en'}
                className="wrap-anywhere min-w-0 flex-1 font-read text-[16.5px] text-ink-read leading-[1.95]"
              >
                {text}
              </p>
            </div>
          </div>
        )
      })}
    </div>
  )
})

const isChinese = (text: string) => /\p{Script=Han}/u.test(text)

/** Near enough for the scroll bar. */
function estimateHeight(blocks: readonly TranscriptBlock[]): number {
  const lines = blocks.map(({ text }) => Math.ceil(text.length / (isChinese(text) ? 35 : 74)))
  return lines.reduce((height, count) => height + count * 32 + 12, 0)
}
