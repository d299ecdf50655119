// Some minutes of a transcript. Ten hours of speech are ten thousand blocks: a part near the view is drawn at once, the
// others when the browser is idle. A drawn part stays, so that its text can be selected and found.

import { Fragment, memo, type RefObject, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../../i18n/index.ts'
import { formatTimecode, type TranscriptBlock } from '../../library/transcription/transcriptService.ts'
import { cn, focusRing } from '../../ui/index.ts'

export interface TranscriptPartProps {
  blocks: readonly TranscriptBlock[]
  speakerBefore: number | null | undefined
  /** The block that the Tab key reaches; undefined in all parts but one. */
  current: TranscriptBlock | undefined
  /** True while the current block is being spoken. */
  isSpoken: boolean
  /**
   * True if the part holds the current block or is next to it. Such parts need their true height, so that the block can
   * be scrolled into view.
   */
  isNear: boolean
}

export const TranscriptPart = memo(function TranscriptPart(props: TranscriptPartProps) {
  const { blocks, speakerBefore, current, isSpoken, isNear } = props
  const { t } = useTranslation('reader')
  const part = useRef<HTMLDivElement>(null)
  const isDue = useIsDue(part)
  const height = `${estimateHeight(blocks)}px`
  if (!isDue && !isNear) return <div ref={part} style={{ height }} />

  const seekHere = t('transcript.seekHere')
  return (
    <div
      ref={part}
      style={{ contentVisibility: isNear ? 'visible' : 'auto', containIntrinsicBlockSize: `auto ${height}` }}
    >
      {blocks.map((block, index) => {
        const { startMs, text, segIdxStart, speakerId } = block
        const before = index === 0 ? speakerBefore : blocks[index - 1]?.speakerId
        return (
          <Fragment key={segIdxStart}>
            {speakerId !== null && speakerId !== before && (
              <p className="select-none px-3 pt-4 pb-1 text-ink-3 text-small">
                {t('transcript.speaker', { n: speakerId + 1 })}
              </p>
            )}
            <div
              data-start={startMs}
              aria-current={(isSpoken && block === current) || undefined}
              className="flex items-baseline gap-3 rounded-menu px-3 py-1.5 hover:bg-wash aria-current:bg-warn-soft aria-current:outline-1 aria-current:outline-warn/40"
            >
              <button
                type="button"
                title={seekHere}
                tabIndex={block === current ? 0 : -1}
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
          </Fragment>
        )
      })}
    </div>
  )
})

function useIsDue(part: RefObject<HTMLElement | null>): boolean {
  const [isDue, setIsDue] = useState(false)
  useEffect(() => {
    if (isDue || !part.current) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setIsDue(true), {
      scrollMargin: '100%',
    })
    observer.observe(part.current)
    // The part is drawn within the callback, so that the browser sees how long each part takes and stops in time.
    const idle = requestIdleCallback(() => flushSync(() => setIsDue(true)))
    return () => {
      observer.disconnect()
      cancelIdleCallback(idle)
    }
  }, [isDue, part])
  return isDue
}

const isChinese = (text: string) => /\p{Script=Han}/u.test(text)

/** Returns the height of the blocks, exactly enough for the scroll bar. */
function estimateHeight(blocks: readonly TranscriptBlock[]): number {
  const lines = blocks.map(({ text }) => Math.ceil(text.length / (isChinese(text) ? 35 : 74)))
  return lines.reduce((height, count) => height + count * 32 + 12, 0)
}
