// The one notice for what has been done at once and can be taken back.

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
}

/** Returns the id by which the notice can be dismissed. */
export function showUndoNotice({
  message,
  undo,
  failureText,
  durationMs = ACTION_NOTICE_MS,
}: UndoNotice): string | number {
  async function onClick(): Promise<void> {
    try {
      // What an Undo puts back may exist nowhere but in its memory.
      await awaitedByEnding(Promise.resolve(undo()))
    } catch (error) {
      toast.error(errorMessageOr(error, failureText ?? i18n.t('reader:docHead.undoFailed')))
    }
  }
  return toast.success(message, { duration: durationMs, action: { label: i18n.t('page:undo'), onClick } })
}
