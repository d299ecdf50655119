// The chat: the transcript, which follows the answer unless the user has scrolled away, and the composer below it.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { ArrowDown } from 'lucide-react'
import { startTransition, useEffect, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { AssistantDisc, Button, focusRingInside, IconButton } from '../../ui/index.ts'
import { send } from '../conversation.ts'
import { focusComposer, useAgentStore } from '../useAgentStore.ts'
import { ChatComposer } from './ChatComposer.tsx'
import { ChatTranscript } from './ChatTranscript.tsx'
import { useChatScroll } from './useChatScroll.ts'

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
        // An image has its height only once it has loaded.
        onLoadCapture={follow}
        className={`h-full overflow-y-auto overflow-x-hidden overscroll-contain ${focusRingInside}`}
      >
        {/* The scroll bar covers only padding, so its appearance does not wrap the text again. */}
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
            jumpToLatest()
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

/** An answer arrives in pieces of a few characters, often many within one frame. Each frame draws them at once. */
function useChatByFrame() {
  const [chat, setChat] = useState(useAgentStore.getState)
  useEffect(() => {
    let frame = 0
    function draw(): void {
      frame = 0
      const next = useAgentStore.getState()
      // The transition lets React parse a burst of many blocks in slices between frames.
      startTransition(() =>
        setChat((shown) => (shown.blocks === next.blocks && shown.busy === next.busy ? shown : next)),
      )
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
