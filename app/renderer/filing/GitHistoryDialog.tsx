// Asks the user about a folder with a git history, which can name programs that git runs.

import { useRef } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '../ui/index.ts'
import { useGitHistoryQuestion } from '../wiki/gitHistoryQuestion.ts'

/**
 * Open for as long as the store holds a question. Closing the dialog in any way answers false, so
 * a folder is used only after a click on the button that answers true. The dialog has no open
 * state of its own and waits for the store to drop the question.
 */
export function GitHistoryDialog() {
  const { t } = useTranslation('page')
  const question = useGitHistoryQuestion((state) => state.question)
  // The text stays while the dialog fades out.
  const last = useRef(question)
  // Only a real question replaces the last one, so the folder's name does not vanish when the
  // store returns to null.
  if (question) last.current = question
  // Before the first question the dialog is closed, and the folder is an empty text.
  const { folder = '' } = last.current ?? {}
  return (
    <AlertDialog open={question !== null} onOpenChange={(open) => open || question?.answer(false)}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t('wikiRoot.hasGitHistory')}</AlertDialogTitle>
          <AlertDialogDescription className="wrap-anywhere">
            {t('wikiRoot.gitHistory', { folder })}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{t('wikiRoot.refuseFolder')}</AlertDialogCancel>
          <Button variant="outline" onClick={() => question?.answer(true)}>
            {t('wikiRoot.useFolder')}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
