// Asks before a folder with a git repository that names programs becomes the wiki folder: git would run these programs
// at the next commit.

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

export interface ProgramsQuestion {
  folder: string
  /** A line for each program. */
  programs: readonly string[]
  /** Answers the question and closes the dialog. */
  answer(isAllowed: boolean): void
}

export function FolderProgramsDialog({ question }: { question: ProgramsQuestion | null }) {
  const { t } = useTranslation('page')
  // The text stays while the dialog fades out.
  const last = useRef(question)
  if (question) last.current = question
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
