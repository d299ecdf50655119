// The place where the next message is written, with its quote and files; and the one button that sends it or stops the
// answer.

import { AGENT_MODEL_IDS } from '@quillmere/core/agent/attachments.ts'
import { QUOTE_MAX_CHARS } from '@quillmere/core/agent/quotes.ts'
import { ArrowUp, ChevronDown, Paperclip, Plus, Quote, X } from 'lucide-react'
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
  Hint,
  IconButton,
} from '../../ui/index.ts'
import { onFirstClick } from '../../widgets/firstClick.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { AGENT_MODEL_LABELS } from '../agentModels.ts'
import { chooseModel, send, stop } from '../conversation.ts'
import { areDraftsReady } from '../messages.ts'
import { clearQuote, focusComposer, setDraftText, useAgentStore } from '../useAgentStore.ts'
import { attachFiles, chooseFiles } from './attachFiles.ts'
import { AttachmentNotice, DraftAttachmentList } from './draftAttachments.tsx'

/**
 * The longest text that the tooltip of a quote gets. The bar itself shows one line, which CSS cuts
 * to the width that is there.
 */
const QUOTE_TIP_LENGTH = 300

/**
 * The text, the quote and the files live in the store and not in this component, so that
 * `returnToComposer` can put a message back here from outside. The component itself holds nothing
 * but the reference to the field.
 */
export function ChatComposer() {
  const { t } = useTranslation('agent')
  const text = useAgentStore((state) => state.draftText)
  const busy = useAgentStore((state) => state.busy)
  const hasQuote = useAgentStore((state) => state.quote !== null)
  const hasDrafts = useAgentStore((state) => state.drafts.length > 0)
  // With no files this is true, because `every` holds for an empty list. It depends on the model
  // as well: choosing a model that cannot read an attached kind makes it false although the files
  // have not changed.
  const isReady = useAgentStore(areDraftsReady)
  const focusSeq = useAgentStore((state) => state.focusSeq)
  const field = useRef<HTMLTextAreaElement>(null)
  // The text may be restored from before a restart: the cursor goes to its end.
  useEffect(() => field.current?.setSelectionRange(field.current.value.length, field.current.value.length), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is a request for the focus
  useEffect(() => field.current?.focus(), [focusSeq])

  // A quote or a file is enough without text, while spaces alone are not. Files that are not ready
  // count too, so the button is then a disabled send button, even during an answer, and not the
  // stop button.
  const hasContent = text.trim() !== '' || hasDrafts || hasQuote

  // The form and the Enter key both end here. Enter calls this directly and never meets the
  // disabled button, so the conditions of the button are checked again.
  function submit(): void {
    if (!hasContent || !isReady) return
    // The draft is emptied before the call, so that text which is put back into the draft during
    // the call is not wiped afterwards. `text` still holds what was typed, because it is the value
    // of this render. The quote and the files are not touched here.
    setDraftText('')
    void send(text)
    focusComposer()
  }

  function handleKey(event: KeyboardEvent): void {
    // Shift+Enter is left to the field, which starts a new line. While an input method is
    // composing, Enter belongs to it and must not send half a word.
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return
    // This comes before the check for a repeat, so that a key held down adds no empty lines
    // either.
    event.preventDefault()
    if (!event.repeat) submit() // the key may still be held from a question, whose unused words have just come here
  }

  // A paste with files attaches them and drops the default action, so text that the clipboard
  // holds beside them is not inserted. A paste without files is left to the field.
  function handlePaste(event: ClipboardEvent): void {
    if (event.clipboardData.files.length === 0) return
    event.preventDefault()
    void attachFiles(event.clipboardData.files)
  }

  return (
    <div className="flex shrink-0 flex-col gap-2 px-3 pb-3">
      <AttachmentNotice />
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          submit()
        }}
        className="rounded-bar border border-input bg-paper transition-[border-color,box-shadow] duration-120 hover:border-edge has-[textarea:focus]:border-ring has-[textarea:focus]:ring-3 has-[textarea:focus]:ring-accent-soft"
      >
        <QuoteBar />
        <DraftAttachmentList />
        <textarea
          ref={field}
          rows={1}
          aria-label={t('placeholder')}
          placeholder={t(busy ? 'placeholderBusy' : hasQuote ? 'quote.placeholder' : 'placeholder')}
          value={text}
          onChange={(event) => setDraftText(event.target.value)}
          onKeyDown={handleKey}
          onPaste={handlePaste}
          className="field-sizing-content mt-2 block max-h-40 w-full resize-none px-3.5 pt-0.5 pb-2 outline-none"
        />
        <div className="flex items-center gap-2 px-2 pb-2">
          <AttachMenu />
          <ModelPicker />
          {busy && !hasContent ? (
            <IconButton
              key="stop"
              label={t('stop')}
              hintSide="top"
              variant="default"
              size="sm"
              className="rounded-full"
              onClick={onFirstClick(() => {
                // The stop button is there only while the chat is busy and the composer is empty.
                // One typed letter replaces it with the send button, and the different `key`
                // values make React mount a new button instead of changing the old one. The focus
                // goes to the field because this button may disappear once the answer has stopped.
                void stop()
                focusComposer()
              })}
            >
              <span className="size-2.5 rounded-[2px] bg-current" />
            </IconButton>
          ) : (
            <IconButton
              key="send"
              type="submit"
              label={t('send')}
              hint={isReady ? undefined : t('attach.notReady')}
              hintSide="top"
              variant="default"
              size="sm"
              className="rounded-full"
              disabled={!hasContent || !isReady}
            >
              <ArrowUp />
            </IconButton>
          )}
        </div>
      </form>
    </div>
  )
}

/**
 * Draws nothing without a quote. The note about truncation follows the `truncated` flag of the
 * quote itself and has nothing to do with how much of it fits into the bar.
 */
function QuoteBar() {
  const { t } = useTranslation('agent')
  const quote = useAgentStore((state) => state.quote)
  if (!quote) return null
  return (
    <fieldset
      aria-label={t('quote.label')}
      className="mx-2 mt-2 flex h-7.5 min-w-0 items-center gap-2 rounded-control bg-hover pr-1.5 pl-2.5 text-ink-2 text-small"
    >
      <Quote className="size-3 text-ink-3" />
      <Hint text={shortened(quote.text, QUOTE_TIP_LENGTH)} side="top">
        <span className="flex-1 truncate">{quote.text}</span>
      </Hint>
      {quote.truncated && (
        <span className="shrink-0 text-ink-3 text-tiny">{t('quote.truncated', { n: QUOTE_MAX_CHARS })}</span>
      )}
      <IconButton
        label={t('quote.remove')}
        hintSide="top"
        size="xs"
        className="not-data-disabled:hover:bg-press"
        onClick={() => {
          // Clearing the quote removes this whole bar, and with it the button that has the focus,
          // so the focus is sent to the field.
          clearQuote()
          focusComposer()
        }}
      >
        <X />
      </IconButton>
    </fieldset>
  )
}

/**
 * The focus returns to the field once the promise of `chooseFiles` has resolved, not when the menu
 * item is clicked.
 */
function AttachMenu() {
  const { t } = useTranslation('agent')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={<IconButton label={t('attach.add')} hintSide="top" size="sm" className="rounded-full" />}
      >
        <Plus />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top">
        <DropdownMenuItem onClick={() => chooseFiles().then(focusComposer)}>
          <Paperclip />
          {t('attach.upload')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Locked while the chat is busy, so the model cannot be changed here during an answer. A choice
 * also affects sending: `areDraftsReady` checks the attached files against the new model.
 */
function ModelPicker() {
  const { t } = useTranslation('agent')
  const model = useAgentStore((state) => state.model)
  const busy = useAgentStore((state) => state.busy)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        disabled={busy}
        aria-label={`${t('model')}: ${AGENT_MODEL_LABELS[model]}`}
        render={<Button variant="ghost" size="sm" className="ml-auto gap-1 px-2" />}
      >
        {AGENT_MODEL_LABELS[model]}
        <ChevronDown className="size-3.5" />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="end">
        <DropdownMenuRadioGroup value={model} onValueChange={chooseModel}>
          <DropdownMenuLabel>DeepSeek</DropdownMenuLabel>
          {AGENT_MODEL_IDS.map((id) => (
            <DropdownMenuRadioItem key={id} value={id} closeOnClick>
              {AGENT_MODEL_LABELS[id]}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
