// The dialog that asks for a topic's new title. Its owner checks the title and renames the topic.

import { useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/index.ts'
import { DialogTextField } from './DialogTextField.tsx'

/** Returns the error to show under the field, or nothing. */
type Rename = (newTitle: string) => Promise<string | undefined>

interface RenameTopicDialogHostProps {
  /** Null while the dialog is closed. */
  title: string | null
  /**
   * Only a closing dialog calls this with false. The owner answers by setting `title` to null.
   */
  onOpenChange(open: boolean): void
  onRename: Rename
}

/**
 * The form is mounted only while there is a title, and the title is its key. A different topic
 * title therefore brings a new form with that title filled in, not the text typed for the previous
 * one.
 */
export function RenameTopicDialogHost({ title, onOpenChange, onRename }: RenameTopicDialogHostProps) {
  return (
    <Dialog open={title !== null} onOpenChange={(open) => onOpenChange(open)}>
      {title !== null && (
        <RenameTopicDialog key={title} initial={title} onCancel={() => onOpenChange(false)} onRename={onRename} />
      )}
    </Dialog>
  )
}

function RenameTopicDialog({ initial, onCancel, onRename }: { initial: string; onCancel(): void; onRename: Rename }) {
  const { t } = useTranslation('topics')
  const [typed, setTyped] = useState(initial)
  // The owner's objection to the last submitted title, undefined when there is none.
  const [error, setError] = useState<string>()
  const [isRenaming, setIsRenaming] = useState(false)
  const title = typed.trim()

  async function submit(): Promise<void> {
    // Enter in the field gets here even when the button is disabled, so blank titles and repeated
    // submits are stopped here too. An unchanged title is passed on like any other.
    if (title === '' || isRenaming) return
    setIsRenaming(true)
    // `isRenaming` is reset first, then the result is stored. Undefined clears the error, and a
    // text appears under the field while the dialog stays open. Closing after a success is up to
    // the owner.
    setError(await onRename(title).finally(() => setIsRenaming(false)))
  }

  return (
    <DialogContent>
      <DialogHeader>
        <DialogTitle>{t('renameDialog.title')}</DialogTitle>
        <DialogDescription>{t('renameDialog.description')}</DialogDescription>
      </DialogHeader>
      <DialogTextField
        label={t('newTopicDialog.nameLabel')}
        value={typed}
        error={error}
        onChange={(text) => {
          setTyped(text)
          // The error was about the title as submitted, so it goes with the first edit.
          setError(undefined)
        }}
        onSubmit={submit}
      />
      <DialogFooter>
        <Button variant="outline" onClick={onCancel}>
          {t('cancel')}
        </Button>
        <Button busy={isRenaming} disabled={title === ''} onClick={submit}>
          {t('menu.rename')}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}
