// The chat: the transcript, which follows the answer unless the user has scrolled away, and the composer below it.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { ArrowDown } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { AssistantDisc, Button, focusRingInside, IconButton } from '../../ui/index.ts'
import type { ChatBlock } from '../chatBlocks.ts'
import { send } from '../conversation.ts'
import { focusComposer, useAgentStore } from '../useAgentStore.ts'
import { ChatComposer } from './ChatComposer.tsx'
import { ChatTranscript } from './ChatTranscript.tsx'

const AT_BOTTOM_PX = 24
/** A long chat shows its last turns at once, and so many more whenever the user scrolls near their top. */
const TURNS_AT_ONCE = 16
const NEAR_TOP_PX = 400

export function ChatView({ onOpenPage }: { onOpenPage: (change: PageChange) => void }) {
  return (
    <>
      <Conversation onOpenPage={onOpenPage} />
      <ChatComposer />
    </>
  )
}

function Conversation({ onOpenPage }: { onOpenPage: (change: PageChange) => void }) {
  const { t } = useTranslation('agent')
  const { blocks, busy } = useChatByFrame()
  const { viewport, isAtBottom, turnsShown, onScroll, follow, jumpToLatest } = useChatScroll(blocks)
  return (
    <div className="@container relative min-h-0 flex-1">
      <section
        ref={viewport}
        aria-label={t('title')}
        onScroll={onScroll}
        // An image takes its room only when it has loaded.
        onLoadCapture={follow}
        className={`h-full overflow-y-auto overflow-x-hidden overscroll-contain ${focusRingInside}`}
      >
        {/* The scroll bar lies over the padding, so that no line breaks anew when it appears. */}
        <div role="log" aria-busy={busy} className="flex min-h-full w-[100cqw] flex-col justify-end gap-5 p-4">
          {blocks.length === 0 ? (
            <EmptyChat />
          ) : (
            <ChatTranscript blocks={blocks} busy={busy} turnsShown={turnsShown} onOpenPage={onOpenPage} />
          )}
        </div>
      </section>
      {!isAtBottom && (
        <IconButton
          label={t('toLatest')}
          hintSide="top"
          onClick={() => {
            // A smooth scroll never arrives at an end that keeps moving away.
            jumpToLatest(busy ? 'instant' : 'smooth')
            focusComposer()
          }}
          className="absolute inset-x-0 bottom-3 mx-auto rounded-full bg-paper shadow-menu transition-opacity duration-150 starting:opacity-0"
        >
          <ArrowDown />
        </IconButton>
      )}
    </div>
  )
}

function EmptyChat() {
  const { t } = useTranslation('agent')
  return (
    <div className="flex flex-col items-start gap-2">
      <AssistantDisc className="size-10" />
      <p className="mt-1 mb-1 font-semibold text-dialog">{t('emptyTitle')}</p>
      {[t('suggest1'), t('suggest2'), t('suggest3')].map((suggestion) => (
        <Button
          key={suggestion}
          variant="outline"
          className="max-w-full rounded-full border-line px-3.5 text-ink-2"
          onClick={() => {
            void send(suggestion)
            focusComposer()
          }}
        >
          {suggestion}
        </Button>
      ))}
    </div>
  )
}

/** An answer arrives in pieces of a few characters, often many within one frame. They are drawn together. */
function useChatByFrame() {
  const [chat, setChat] = useState(useAgentStore.getState)
  useEffect(() => {
    let frame = 0
    function draw(): void {
      frame = 0
      const next = useAgentStore.getState()
      setChat((shown) => (shown.blocks === next.blocks && shown.busy === next.busy ? shown : next))
    }
    draw()
    const unsubscribe = useAgentStore.subscribe(() => {
      frame ||= requestAnimationFrame(draw)
    })
    return () => {
      unsubscribe()
      cancelAnimationFrame(frame)
    }
  }, [])
  return chat
}

function useChatScroll(blocks: readonly ChatBlock[]) {
  const viewport = useRef<HTMLElement>(null)
  const sticks = useRef(true)
  const [isAtBottom, setIsAtBottom] = useState(true)
  // With where the view stood, counted from the end, when earlier turns were put above it.
  const [earlier, setEarlier] = useState({ turnsShown: TURNS_AT_ONCE, fromEnd: 0 })
  const lastMessage = blocks.findLast(({ kind }) => kind === 'user')

  function follow(): void {
    if (sticks.current && viewport.current) viewport.current.scrollTop = viewport.current.scrollHeight
  }

  function stick(isOn: boolean): void {
    sticks.current = isOn
    setIsAtBottom(isOn)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that a message has been sent
  useLayoutEffect(() => stick(true), [lastMessage])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the chat has changed
  useLayoutEffect(follow, [blocks])
  useLayoutEffect(() => {
    const element = viewport.current
    if (element && earlier.fromEnd) element.scrollTop = element.scrollHeight - earlier.fromEnd
  }, [earlier])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `follow` reads only refs
  useEffect(() => {
    // The composer takes room from the transcript as it grows.
    const observer = new ResizeObserver(follow)
    if (viewport.current) observer.observe(viewport.current)
    return () => observer.disconnect()
  }, [])

  function onScroll(): void {
    if (!viewport.current) return
    const { scrollTop, scrollHeight, clientHeight } = viewport.current
    stick(scrollHeight - scrollTop - clientHeight < AT_BOTTOM_PX)
    if (scrollTop < NEAR_TOP_PX && blocks.filter(({ kind }) => kind === 'user').length >= earlier.turnsShown)
      setEarlier({ turnsShown: earlier.turnsShown + TURNS_AT_ONCE, fromEnd: scrollHeight - scrollTop })
  }

  function jumpToLatest(behavior: ScrollBehavior): void {
    viewport.current?.scrollTo({ top: viewport.current.scrollHeight, behavior })
  }

  return { viewport, isAtBottom, turnsShown: earlier.turnsShown, onScroll, follow, jumpToLatest }
}
