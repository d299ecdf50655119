// Shows who has edited a page: the user, the assistant, or both.

import { User } from 'lucide-react'
import { AskAiOrbIcon } from '../assistant/AskAiOrbIcon.tsx'
import { i18n } from '../i18n/index.ts'
import type { PageAttribution } from '../wiki/review/pageState.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'

/**
 * Null and undefined are treated alike here: a page without an entry in the attribution map gives
 * undefined, and then nothing is drawn.
 */
type Editors = PageAttribution | null | undefined

/** The editors of a page, for the line of facts under its title. */
export function PageEditors({ rel }: { rel: string }) {
  // The selector takes only this page's entry, so a change in the store that leaves the entry as
  // it was does not render the avatars again.
  return <EditedByAvatars editors={useWikiIndexStore(({ attribution }) => attribution.get(rel))} />
}

function EditedByAvatars({ editors }: { editors: Editors }) {
  const label = editedByLabel(editors)
  // An entry with both flags off has no label either, so it leaves no empty image behind for a
  // screen reader.
  if (!editors || !label) return null
  return (
    <span role="img" aria-label={label} className="ml-auto inline-flex shrink-0 -space-x-1">
      {editors.user && (
        <span
          title={i18n.t('editor:avatars.user')}
          className="grid size-4.5 place-items-center rounded-full bg-press text-ink-2"
        >
          <User size={12} />
        </span>
      )}
      {editors.ai && (
        <span title={i18n.t('editor:avatars.ai')} className="flex rounded-full ring-2 ring-paper">
          <AskAiOrbIcon size={18} />
        </span>
      )}
    </span>
  )
}

function editedByLabel(editors: Editors): string | null {
  // With both flags set the label is 'both'; with `user` alone it is the same text as the tooltip
  // of the user's avatar.
  if (editors?.user) return i18n.t(editors.ai ? 'editor:avatars.both' : 'editor:avatars.user')
  return editors?.ai ? i18n.t('editor:avatars.ai') : null
}
