// The open panel: its header, the chat or the list of stored chats, and what lies over them.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { ArrowLeft, History, SquarePen, X } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { AssistantDisc, type AssistantState, IconButton, Truncate } from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { newChat, setView } from '../conversation.ts'
import { focusComposer, type ImagePreview, setPreview, useAgentStore } from '../useAgentStore.ts'
import { ChatHistory } from './ChatHistory.tsx'
import { ChatView } from './ChatView.tsx'
import { DropOverlay, useAttachmentDrop } from './DropOverlay.tsx'
import { flashCitation } from './flashCitation.ts'

/**
 * The promise from onOpenPage must settle only when the page is open or has failed to open,
 * because the flash of a citation waits for it.
 */
interface PanelFrameProps {
  discState: AssistantState
  onOpenPage: (rel: string) => Promise<void>
  onClose: () => void
}

/**
 * The view in the store picks both the heading and the body, so the two change together. The drop
 * handlers sit on the whole section, so files can also be dropped on the history, and the drop
 * itself switches to the chat.
 */
export function PanelFrame({ discState, onOpenPage, onClose }: PanelFrameProps) {
  const { t } = useTranslation('agent')
  const view = useAgentStore((state) => state.view)
  const preview = useAgentStore((state) => state.preview)
  const { drag, dropTarget } = useAttachmentDrop()

  // The callback keeps its identity for as long as onOpenPage does, so a render of the panel does
  // not by itself hand the chat a new one.
  const openChange = useCallback(
    ({ path, anchor }: PageChange) => {
      // The flash comes after the page has opened, and only for a change with an anchor. A page
      // that fails to open leaves a warning in the console and no flash.
      onOpenPage(path).then(
        () => anchor && flashCitation(anchor),
        (error) => console.warn('[agent]', error),
      )
    },
    [onOpenPage],
  )

  // Each press of Escape takes away one layer, the topmost first. With a preview over the chat,
  // the first press removes the preview and the second closes the panel.
  function handleKey(event: KeyboardEvent): void {
    // React also delivers key presses from menus that the panel opened, which lie outside its element.
    if (event.key !== 'Escape' || isComposing(event) || !event.currentTarget.contains(event.target as Node)) return
    // This precedes the check for repeats, so that a held Escape is consumed too, though it acts
    // once.
    event.preventDefault()
    // Without this, holding the key would run through the preview, the history and the panel in
    // one go.
    if (event.repeat) return
    if (preview) setPreview(null)
    else if (view === 'history') setView('chat')
    else onClose()
  }

  // The drop overlay and the lightbox fill the section at the same z-index, so the later one in
  // this order lies on top.
  return (
    <section
      role="dialog"
      aria-label={t('title')}
      data-assistant-panel
      data-wheel-passthrough
      // The panel can have the focus, so that after a click on its text key presses do not go to the screen behind it.
      tabIndex={-1}
      onKeyDown={handleKey}
      {...dropTarget}
      className="fixed right-6 bottom-23 z-assistant flex h-[min(680px,100dvh-124px)] w-102 max-w-[calc(100vw-48px)] flex-col overflow-clip rounded-dialog bg-paper shadow-dialog outline-none transition-[opacity,translate] duration-200 ease-out starting:translate-y-2 starting:opacity-0"
    >
      <header className="flex h-12 shrink-0 items-center border-line border-b px-1.5">
        {view === 'chat' ? <ChatHeading discState={discState} /> : <HistoryHeading />}
        <IconButton label={t('close')} onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {view === 'chat' ? <ChatView onOpenPage={openChange} /> : <ChatHistory />}
      {drag && <DropOverlay blocked={drag.blocked} />}
      {preview && <Lightbox {...preview} />}
    </section>
  )
}

/**
 * Only a null or undefined title falls back to the general one; an empty string would stay empty.
 * The composer gets the focus once newChat has resolved, not at the click.
 */
function ChatHeading({ discState }: { discState: AssistantState }) {
  const { t } = useTranslation('agent')
  const title = useAgentStore((state) => state.title)
  return (
    <>
      <AssistantDisc state={discState} className="ml-2 size-5.5 shrink-0" />
      <h2 className="mr-2 ml-2.5 min-w-0 flex-1 font-semibold text-ui">
        <Truncate text={title?.slice(0, 200) ?? t('title')} />
      </h2>
      <IconButton label={t('history')} onClick={() => setView('history')}>
        <History />
      </IconButton>
      <IconButton label={t('newChat')} onClick={() => newChat().then(focusComposer)}>
        <SquarePen />
      </IconButton>
    </>
  )
}

/**
 * Escape leads back the same way, through the panel's key handler.
 */
function HistoryHeading() {
  const { t } = useTranslation('agent')
  return (
    <>
      <IconButton label={t('backToChat')} className="ml-0.75" onClick={() => setView('chat')}>
        <ArrowLeft />
      </IconButton>
      <h2 className="ml-1.25 flex-1 font-semibold text-ui">{t('history')}</h2>
    </>
  )
}

/**
 * The close button has no handler of its own: its click bubbles to the box, where a click at any
 * point clears the preview.
 */
function Lightbox({ src, name }: ImagePreview) {
  const { t } = useTranslation('agent')
  const box = useRef<HTMLDivElement>(null)
  // The focus moves into the box, from where Escape still bubbles to the panel's handler.
  useEffect(() => {
    // This must be read before the focus moves, or the box would remember itself and closing would
    // not give the focus back.
    const thumbnail = document.activeElement as HTMLElement | null
    box.current?.focus()
    return () => thumbnail?.focus()
  }, [])
  return (
    <div
      ref={box}
      role="dialog"
      aria-label={name}
      tabIndex={-1}
      onClick={() => setPreview(null)}
      onKeyDown={(event) => {
        // This view covers the panel's other controls, so Tab must not reach them.
        if (event.key !== 'Tab') return
        // Shift+Tab arrives here as well, so the focus cannot leave backwards either.
        event.preventDefault()
        // The close button is the only button in the box, so repeated presses of Tab stay on it.
        event.currentTarget.querySelector('button')?.focus()
      }}
      className="absolute inset-0 z-sticky flex flex-col bg-inverse text-paper outline-none transition-opacity duration-150 starting:opacity-0"
    >
      <div className="flex h-12 shrink-0 items-center justify-end px-1.5">
        <IconButton label={t('close')} className="text-paper">
          <X />
        </IconButton>
      </div>
      <img src={src} alt={name} className="min-h-0 flex-1 object-scale-down px-4" />
      <p className="truncate px-4 py-3.5 text-center text-line-2 text-small">
        {name} · {t('attach.onlyThisChat')}
      </p>
    </div>
  )
}
