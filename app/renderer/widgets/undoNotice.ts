// The notice with "Undo" that follows an action that was done without asking.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { awaitedByEnding } from '../platform/ending.ts'
import { ACTION_NOTICE_MS } from './noticeTimes.ts'

export interface UndoNotice {
  message: string
  undo(): unknown
  /** Shown when undoing fails without a message of its own. */
  failureText?: string
  durationMs?: number
  /** True if only this Undo still holds what was deleted. After a failure it then stays on offer. */
  holdsDeletedText?: true
}

/** Returns the notice's id, with which it can be dismissed. */
export function showUndoNotice({
  message,
  undo,
  failureText,
  durationMs = ACTION_NOTICE_MS,
  holdsDeletedText,
}: UndoNotice): string | number {
  const action = { label: i18n.t('page:undo'), onClick }

  async function onClick(): Promise<void> {
    try {
      // The text that an Undo restores may exist only in memory, so the application must not end before.
      await awaitedByEnding(Promise.resolve(undo()))
    } catch (error) {
      const text = errorMessageOr(error, failureText ?? i18n.t('reader:docHead.undoFailed'))
      // The user gets time to mend the cause.
      const retry = {
        description: message,
        duration: Infinity,
        action,
        cancel: { label: i18n.t('topics:errors.gotIt'), onClick() {} },
      }
      toast.error(text, holdsDeletedText && retry)
    }
  }
  return toast.success(message, { duration: durationMs, action })
}
