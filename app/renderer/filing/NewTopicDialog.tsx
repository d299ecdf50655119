// The dialog that asks for a new topic's name, intro and status. Its owner checks the name, creates the topic and
// closes the dialog.

import { useId, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { Button, Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/index.ts'
import { TOPIC_STATUS_LABELS, TOPIC_STATUS_ORDER } from '../wiki/topics/topicStatus.ts'
import type { TopicStatus } from '../wiki/wikiIndex.ts'
import { DialogTextField } from './DialogTextField.tsx'
import { TopicStatusRing } from './TopicStatusMarks.tsx'

interface NewTopicProps {
  /**
   * The status selected at first. The user can change it before creating the topic.
   */
  initialStatus: TopicStatus
  initialTitle?: string | undefined
  /** Both texts arrive trimmed, and neither is empty. */
  onCreate(title: string, intro: string, status: TopicStatus): Promise<unknown>
}

/**
 * The form exists only while `open` is true, so closing it discards what was typed. The key also
 * starts a new form if the initial status changes, since the state inside would otherwise keep the
 * old one.
 */
export function NewTopicDialogHost(props: NewTopicProps & { open: boolean; onOpenChange(open: boolean): void }) {
  const { open, onOpenChange, ...dialog } = props
  return open && <NewTopicDialog key={dialog.initialStatus} {...dialog} onCancel={() => onOpenChange(false)} />
}

/**
 * Mounted means open here, so the only change the dialog can report is a request to close, and it
 * goes straight to `onCancel`.
 */
function NewTopicDialog(props: NewTopicProps & { onCancel(): void }) {
  const { t } = useTranslation('topics')
  const [typedTitle, setTypedTitle] = useState(props.initialTitle ?? '')
  const [typedIntro, setTypedIntro] = useState('')
  const [status, setStatus] = useState(props.initialStatus)
  const [isCreating, setIsCreating] = useState(false)
  // Lets Enter in the name field move on to the intro when a name is given but the intro is still
  // empty. In any other case Enter there calls `submit`, which does nothing until both are filled.
  const introField = useRef<HTMLInputElement>(null)
  // The fields keep the text as typed, while every check and `onCreate` use the trimmed one. A
  // name of three spaces counts as empty.
  const title = typedTitle.trim()
  const intro = typedIntro.trim()
  const isComplete = title !== '' && intro !== ''

  async function submit(): Promise<void> {
    // The disabled button does not cover Enter in the fields, so the same condition is checked
    // here. `isCreating` keeps a second Enter from creating the topic twice.
    if (!isComplete || isCreating) return
    setIsCreating(true)
    // The form becomes usable again on success and failure alike. If the owner leaves the dialog
    // open, the texts are still there for another try.
    await props.onCreate(title, intro, status).finally(() => setIsCreating(false))
  }

  return (
    // A click outside never discards a written intro.
    <Dialog open disablePointerDismissal={intro !== ''} onOpenChange={props.onCancel}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('newTopic')}</DialogTitle>
        </DialogHeader>
        <div className="flex flex-col gap-3">
          <DialogTextField
            label={t('newTopicDialog.nameLabel')}
            placeholder={t('newTopicDialog.namePlaceholder')}
            value={typedTitle}
            onChange={setTypedTitle}
            onSubmit={() => (title !== '' && intro === '' ? introField.current?.focus() : submit())}
          />
          <DialogTextField
            label={t('newTopicDialog.introLabel')}
            placeholder={t('newTopicDialog.introPlaceholder')}
            autoFocus={false}
            fieldRef={introField}
            value={typedIntro}
            onChange={setTypedIntro}
            onSubmit={submit}
          />
          <StatusPills label={t('menu.status')} value={status} onChange={setStatus} />
        </div>
        <DialogFooter>
          <Button variant="outline" onClick={props.onCancel}>
            {t('cancel')}
          </Button>
          <Button busy={isCreating} disabled={!isComplete} onClick={submit}>
            {t('newTopicDialog.create')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function StatusPills(props: { label: string; value: TopicStatus; onChange(status: TopicStatus): void }) {
  // Radio inputs form a group through a shared name. A generated one keeps these apart from other
  // radio inputs on the page.
  const name = useId()
  return (
    <div role="radiogroup" aria-label={props.label} className="flex flex-wrap gap-2">
      {TOPIC_STATUS_ORDER.map((status) => (
        <label
          key={status}
          className="relative flex h-7 select-none items-center gap-1.5 rounded-full border border-line-2 px-2.5 text-ink-2 text-small transition-colors duration-120 not-has-checked:hover:bg-hover has-checked:border-accent-line has-checked:bg-accent-soft has-checked:text-ink"
        >
          <input
            type="radio"
            name={name}
            checked={status === props.value}
            onChange={() => props.onChange(status)}
            className="absolute -inset-px appearance-none rounded-full"
          />
          <TopicStatusRing status={status} />
          {TOPIC_STATUS_LABELS[status]}
        </label>
      ))}
    </div>
  )
}
