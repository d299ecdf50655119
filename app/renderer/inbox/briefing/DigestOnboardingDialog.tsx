// Explains in three steps how to have an outside assistant write the briefing every day.

import { Check, Copy } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/index.ts'
import { DIGEST_TASK_PROMPT } from './digestTaskPrompt.ts'

/**
 * A dialog with three numbered steps, the second of which has a button that copies the task's
 * prompt. The owner holds whether the dialog is open, and each way of closing it only reports to
 * the owner. The button remembers when it last copied and shows a check mark for the time set
 * here, then returns to its usual look. A failed copy is told in a toast.
 */
const COPIED_SHOWN_MS = 1600

export interface DigestOnboardingDialogProps {
  /**
   * The dialog follows this value alone. It stays open until the owner answers onOpenChange by
   * changing it.
   */
  open: boolean
  onOpenChange(open: boolean): void
}

export function DigestOnboardingDialog({ open, onOpenChange }: DigestOnboardingDialogProps) {
  const { t } = useTranslation('digest')
  return (
    <Dialog open={open} onOpenChange={(isOpen) => onOpenChange(isOpen)}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('onboarding.title')}</DialogTitle>
          <DialogDescription>{t('onboarding.description')}</DialogDescription>
        </DialogHeader>
        <ol className="flex flex-col gap-4">
          <Step number={1} title={t('onboarding.step1Title')}>
            {t('onboarding.step1Body')}
          </Step>
          <Step number={2} title={t('onboarding.step2Title')}>
            <CopyPromptButton />
          </Step>
          <Step number={3} title={t('onboarding.step3Title')}>
            {t('onboarding.step3Body')}
          </Step>
        </ol>
        <p className="border-line border-t pt-3 text-ink-3 text-small">{t('onboarding.footnote')}</p>
        <DialogFooter>
          <Button onClick={() => onOpenChange(false)}>{t('onboarding.gotIt')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function Step({ number, title, children }: { number: number; title: string; children: ReactNode }) {
  return (
    <li className="flex gap-3">
      <span className="grid size-5.25 shrink-0 place-items-center rounded-full bg-hover font-semibold text-ink-2 text-tiny">
        {number}
      </span>
      <div className="min-w-0">
        <h3 className="font-semibold">{title}</h3>
        <div className="mt-0.5 text-ink-2">{children}</div>
      </div>
    </li>
  )
}

function CopyPromptButton() {
  const { t } = useTranslation('digest')
  // The time of the last successful copy, or null when no check mark is due. A plain flag would
  // not do: setting true again changes nothing, so the effect would not run. With times, copying
  // at 0 and again at 1000 ms shows the check mark until 2600 ms, not 1600.
  const [copiedAt, setCopiedAt] = useState<number | null>(null)
  useEffect(() => {
    if (copiedAt === null) return
    const timer = setTimeout(() => setCopiedAt(null), COPIED_SHOWN_MS)
    // Stops the timer of the previous copy before a new one starts, and also when the dialog's
    // content is unmounted.
    return () => clearTimeout(timer)
  }, [copiedAt])

  async function copy(): Promise<void> {
    try {
      // Waits for the clipboard, so the check mark never appears before the text is there. A
      // refused write, or a missing clipboard, ends in the catch below.
      await navigator.clipboard.writeText(DIGEST_TASK_PROMPT)
      setCopiedAt(Date.now())
    } catch {
      // Removes the check mark of an earlier copy at once, so that it doesn't stand beside the
      // message of failure.
      setCopiedAt(null)
      toast.error(t('onboarding.copyFailed'))
    }
  }

  return (
    <Button variant="outline" size="sm" className="mt-1" onClick={copy}>
      {copiedAt === null ? <Copy className="size-3.5" /> : <Check className="size-3.5 text-ok" />}
      {t(copiedAt === null ? 'onboarding.step2Title' : 'onboarding.copied')}
    </Button>
  )
}
