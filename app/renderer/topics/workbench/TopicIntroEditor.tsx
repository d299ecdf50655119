// The dialog that edits the topic-intro file as plain text. It is mounted at each opening and reads the file then.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import { askBeforeClosing } from '../../platform/ending.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Textarea,
} from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { askToLeave } from '../../wiki/leavingPages.ts'
import { TOPIC_INTRO_HEADER } from '../../wiki/topics/introLines.ts'
import { readTopicIntro, saveTopicIntro } from '../../wiki/topics/topicIntro.ts'

/**
 * Reads the topic intros of the folder into a text field and writes them back on request. `saved`
 * is the text as it was read and `draft` the text in the field; their difference decides whether
 * closing asks first and whether saving writes at all. A failed read reports the error and closes,
 * while a failed save keeps the dialog open with the draft.
 */
export function TopicIntroEditor({ root, onClose }: { root: string; onClose(): void }) {
  const { t } = useTranslation('workbench')
  // Null until the file has been read; the field and the save button are disabled for that time.
  const [saved, setSaved] = useState<string | null>(null)
  const [draft, setDraft] = useState('')
  const [isSaving, setIsSaving] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  // Compared, not remembered: typing a letter and deleting it again counts as unchanged.
  const isChanged = saved !== null && draft !== saved

  // As an effect event this uses the latest `t` and `onClose` without being a dependency.
  // Otherwise a new `onClose` from the parent would start the reading again and overwrite the
  // draft.
  const giveUp = useEffectEvent((error: unknown) => {
    const message = errorMessageOr(error, '')
    toast.error(message ? t('topicIntro.loadFailedWith', { message }) : t('topicIntro.loadFailed'))
    onClose()
  })
  useEffect(() => {
    // An answer that arrives after closing or after a change of `root` is ignored.
    let isOpen = true
    function show(text: string | null): void {
      if (!isOpen) return
      // Null is replaced by the header in both states, so an untouched header is not a change and
      // is not written.
      setSaved(text ?? TOPIC_INTRO_HEADER)
      setDraft(text ?? TOPIC_INTRO_HEADER)
    }
    readTopicIntro(root).then(show, (error) => isOpen && giveUp(error))
    return () => {
      isOpen = false
    }
  }, [root])
  // The focus has to wait for `saved`, because a disabled field cannot take it. The caret goes to
  // the end of the text.
  useEffect(() => {
    if (saved === null) return
    field.current?.focus()
    field.current?.setSelectionRange(saved.length, saved.length)
  }, [saved])
  // What `askBeforeClosing` returns serves as the cleanup, which runs when the text is unchanged
  // again or the dialog is unmounted.
  useEffect(() => (isChanged ? askBeforeClosing(askToLeave) : undefined), [isChanged])

  async function save(): Promise<void> {
    // The keyboard shortcut does not pass through the button, so its disabled and busy states are
    // checked here as well.
    if (saved === null || isSaving) return
    setIsSaving(true)
    try {
      if (isChanged) await saveTopicIntro(root, draft, saved)
      onClose()
    } catch (error) {
      const message = errorMessageOr(error, '')
      toast.error(message ? t('topicIntro.saveFailedWith', { message }) : t('todo.saveFailed'))
      // Reset only after a failure, since success closes the dialog.
      setIsSaving(false)
    }
  }

  return (
    // A click outside or Escape never discards typed lines without asking; Cancel does.
    <Dialog
      open
      disablePointerDismissal={isChanged}
      onOpenChange={async () => (!isChanged || (await askToLeave())) && onClose()}
    >
      <DialogContent className="max-w-140">
        <DialogHeader>
          <DialogTitle>{t('topicIntro.title')}</DialogTitle>
          <DialogDescription>{t('topicIntro.description')}</DialogDescription>
        </DialogHeader>
        <Textarea
          ref={field}
          aria-label={t('topicIntro.title')}
          disabled={saved === null}
          readOnly={isSaving}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={(event) =>
            event.key === 'Enter' && (event.metaKey || event.ctrlKey) && !isComposing(event) && save()
          }
          className="field-sizing-fixed h-80 min-h-0 resize-none"
        />
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            {t('cancel')}
          </Button>
          <Button busy={isSaving} disabled={saved === null} onClick={save}>
            {t('save')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
