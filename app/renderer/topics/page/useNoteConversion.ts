// Older topics kept a research note in their own page. Opening one turns that note into a summary.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { findKeptText } from '../../wiki/keptTexts.ts'
import { convertResearchNote } from '../../wiki/migrations/researchNote.ts'
import { holdPageWrites, releasePageWrites, saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import type { TopicRef } from './shownTopic.ts'

/**
 * Converts the note once while the topic is shown. Returns true during the conversion, when the user must not type in
 * the note. After a failure the note can be edited as before.
 */
export function useNoteConversion(topic: TopicRef, hasNote: boolean): boolean {
  const hasBegun = useRef(false)
  const [hasEnded, setHasEnded] = useState(false)
  useEffect(() => {
    if (!hasNote || hasBegun.current) return
    hasBegun.current = true
    void convertNote(topic).then(() => setHasEnded(true))
  }, [hasNote, topic])
  return hasNote && !hasEnded
}

async function convertNote({ root, rel }: TopicRef): Promise<void> {
  try {
    // Words that an earlier visit could not save are in no file, and would be missing in the summary.
    const hasKeptText = Boolean(await findKeptText(root, rel))
    if (hasKeptText && !(await saveOpenPages(root, [rel]))) throw new Error(i18n.t('page:topic.noteMigrateFailed'))
    // Without this hold, the open page might first save a markdown note as a native document, which would respell the
    // summary.
    await holdPageWrites(root, rel)
    const converted = await convertResearchNote(root, rel).finally(() => releasePageWrites(root, rel))
    const outputRel = converted?.outputRel
    if (!outputRel) return
    toast.success(
      i18n.t('page:topic.noteMigrated', { title: shortened(titleOfRel(outputRel), NOTICE_TITLE_LENGTH.long) }),
    )
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.noteMigrateFailed')))
  }
}
