// Asks the user about a folder with a git repository that names programs, which git would run at the next commit.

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
import { useProgramsQuestion } from '../wiki/programsQuestion.ts'

/**
 * The question lives in a store, and its presence opens the dialog. The button answers true, while
 * Cancel, Escape or any other way of closing answers false. Nothing is cleared here: the dialog
 * closes once the store's question is null again.
 */
export function FolderProgramsDialog() {
  const { t } = useTranslation('page')
  const question = useProgramsQuestion((state) => state.question)
  // The text stays while the dialog fades out.
  const last = useRef(question)
  // A ref is enough, because the change of `question` has already caused this render. Null is not
  // stored, so the folder and its programs remain readable during the fade.
  if (question) last.current = question
  // The defaults apply until the first question arrives, when there is nothing to show yet.
  const { folder = '', programs = [] } = last.current ?? {}
  return (
    <AlertDialog open={question !== null} onOpenChange={(open) => open || question?.answer(false)}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t('wikiRoot.runsPrograms')}</AlertDialogTitle>
          <AlertDialogDescription className="wrap-anywhere">
            {t('wikiRoot.programs', { folder })}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <ul className="wrap-anywhere flex max-h-60 select-text flex-col gap-1 overflow-y-auto rounded-menu bg-wash px-3 py-2 font-mono text-small">
          {programs.map((program) => (
            <li key={program}>{program}</li>
          ))}
        </ul>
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
