// The card with a command that the assistant wants to run, which waits for the user's yes or no.

import { Terminal } from 'lucide-react'
import { useEffect, useId, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button } from '../../ui/index.ts'
import { onFirstClick } from '../../widgets/firstClick.ts'
import type { BlockOf } from '../chatBlocks.ts'
import { answerConfirm } from '../conversation.ts'
import { focusComposer } from '../useAgentStore.ts'
import { ExpandableStep } from './steps.tsx'

/** Invisible characters, and those that reverse the text's direction: they can make a command look like another. */
const UNSEEN = /(?![\n\t])[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu

export function ConfirmCard({ block: { id, command, answer } }: { block: BlockOf<'confirm'> }) {
  const { t } = useTranslation('agent')
  const titleId = useId()
  const card = useRef<HTMLFieldSetElement>(null)
  useEffect(() => {
    // A command taller than the view is shown from its first line: blank lines must not push its start out of sight.
    const viewport = card.current?.closest('section')
    if (card.current && viewport && card.current.offsetHeight > viewport.clientHeight) card.current.scrollIntoView()
  }, [])
  const shown = command.replace(UNSEEN, (character) => `\\u{${character.codePointAt(0)?.toString(16)}}`)
  if (answer !== undefined) {
    const label = t(answer ? 'confirmAllowed' : 'confirmDenied')
    return <ExpandableStep icon={Terminal} label={label} status={answer ? 'done' : 'error'} detail={shown} />
  }

  function reply(allow: boolean): void {
    answerConfirm(id, allow)
    focusComposer()
  }

  return (
    <fieldset
      ref={card}
      aria-labelledby={titleId}
      className="min-w-0 scroll-mt-4 rounded-menu border border-line-2 p-3"
    >
      <p id={titleId} className="flex items-center gap-2 font-semibold">
        <Terminal className="text-ink-3" />
        {t('confirmTitle')}
      </p>
      {/* The command is never shortened and has no scroll bar of its own: the user must see all of what they allow. */}
      <pre className="wrap-anywhere mt-2.5 whitespace-break-spaces rounded-control bg-wash px-2.5 py-2 font-mono text-tiny leading-5">
        {shown}
      </pre>
      <div className="mt-3 flex justify-end gap-2">
        <Button variant="outline" size="sm" onClick={onFirstClick(() => reply(false))}>
          {t('confirmDeny')}
        </Button>
        <Button size="sm" onClick={onFirstClick(() => reply(true))}>
          {t('confirmAllow')}
        </Button>
      </div>
    </fieldset>
  )
}
