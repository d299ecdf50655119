// The banner that offers to turn the library's old groups into topics, with its dialog and its notices.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useEffect, useMemo, useState } from 'react'
import { toast } from 'sonner'
import { create } from 'zustand'
import { type LegacyGroup, MigrateGroupsDialogHost } from '../../filing/MigrateGroupsDialog.tsx'
import { i18n, RichText, useTranslation } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Button, Notice } from '../../ui/index.ts'
import { flashIntoView } from '../../widgets/flashIntoView.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { discardTopicFile } from '../../wiki/topics/topicActions.ts'
import { unclassifiedBooks } from '../../wiki/topics/topicRelations.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import {
  getLegacyGroupState,
  groupsWithoutTopic,
  type LegacyGroupsState,
  loadLegacyGroups,
  migrateLegacyGroups,
  setLegacyGroupState,
} from './legacyGroups.ts'

/** Counts the user's answers, so that an Undo from an earlier visit's notice also redraws the banner. */
const useAnswers = create(() => 0)

/**
 * The state is stored before the count goes up, because the store calls its subscribers at once
 * and they read the state again. A `null` state takes an earlier answer back.
 */
function answer(root: string, state: LegacyGroupsState | null): void {
  setLegacyGroupState(root, state)
  useAnswers.setState((count) => count + 1, true)
}

/**
 * Shows the banner and hosts the dialog behind it. The groups load in an effect, those that have a
 * topic already are filtered out, and a confirmed choice goes through `convert` to
 * `convertGroups`. The dialog is rendered outside the banner's condition, so it does not depend on
 * the banner being shown.
 */
export function LegacyGroupsOffer({ root, index }: { root: string; index: WikiIndex }) {
  const books = useBookStore((state) => state.books)
  // The selector ignores the count and reads the answer from outside the store. It works as a
  // subscription only because `answer` changes the count each time.
  const isDeclined = useAnswers(() => getLegacyGroupState(root) === 'dismissed')
  const [allGroups, setAllGroups] = useState<readonly LegacyGroup[]>([])
  const groups = useMemo(() => groupsWithoutTopic(allGroups, index), [allGroups, index])
  const [isChoosing, setIsChoosing] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the groups take their sources from the store
  useEffect(() => {
    // Turned off by the cleanup, so that a slow load for an earlier list of books cannot overwrite
    // the groups of a later one.
    let isWanted = true
    loadLegacyGroups().then(
      (loaded) => isWanted && setAllGroups(loaded),
      () => {}, // The groups that were read before stay on offer.
    )
    return () => {
      isWanted = false
    }
  }, [books])

  function dismiss(): void {
    answer(root, 'dismissed')
    // Undo writes `null` rather than another answer, which makes `isDeclined` false again and lets
    // the banner return.
    showUndoNotice({ message: i18n.t('topics:home.bannerDismissed'), undo: () => answer(root, null) })
  }

  async function convert(ids: readonly string[]): Promise<void> {
    const chosen = groups.filter(({ id }) => ids.includes(id))
    // The unclassified books are worked out before the migration starts, so they give the "before"
    // figure of the notice. The dialog closes only after a success; after a failure it stays open
    // with the groups still on offer.
    if (await convertGroups(root, chosen, unclassifiedBooks(index, books))) setIsChoosing(false)
  }

  return (
    <>
      {!isDeclined && groups.some(({ bookIds }) => bookIds.length > 0) && (
        <LegacyGroupsBanner onPick={() => setIsChoosing(true)} onDismiss={dismiss} />
      )}
      <MigrateGroupsDialogHost open={isChoosing} onOpenChange={setIsChoosing} groups={groups} onConfirm={convert} />
    </>
  )
}

function LegacyGroupsBanner({ onPick, onDismiss }: { onPick(): void; onDismiss(): void }) {
  const { t } = useTranslation('topics')
  return (
    <section aria-label={t('legacyBanner.label')} className="mx-gutter mt-2 mb-1">
      <Notice
        tone="info"
        actions={
          <>
            <Button variant="outline" size="sm" onClick={onPick}>
              {t('legacyBanner.pick')}
            </Button>
            <Button variant="ghost" size="sm" onClick={onDismiss}>
              {t('legacyBanner.later')}
            </Button>
          </>
        }
      >
        <RichText text="topics:legacyBanner.body" />
      </Notice>
    </section>
  )
}

/** Returns false after a failure, which the user has been told. */
async function convertGroups(
  root: string,
  groups: readonly LegacyGroup[],
  unsorted: ReadonlyArray<{ id: string }>,
): Promise<boolean> {
  // The `void` makes a caught error resolve to `undefined`, which the check of `result` below
  // takes as the failure.
  const result = await migrateLegacyGroups(root, groups).catch(
    (error) => void toast.error(errorMessageOr(error, i18n.t('topics:home.migrateFailed'))),
  )
  // Runs before the result is checked, so the tree and the index are read again after a failure
  // too.
  await refreshWikiTreeAndIndex()
  if (!result) return false

  const { createdRels, coveredBookIds, skipped } = result
  // With 10 unclassified books of which the new topics cover 4, `before` is 10 and `after` is 6.
  // Covered books that were not unclassified do not change the figure.
  const after = unsorted.filter(({ id }) => !coveredBookIds.has(id)).length
  const figures = { count: createdRels.length, before: unsorted.length, after, skipped }
  async function undo(): Promise<void> {
    // The files are discarded one after another. The first failure ends the loop and leaves the
    // remaining topics in place.
    for (const rel of createdRels) await discardTopicFile(root, rel)
  }
  showUndoNotice({
    message: skipped > 0 ? i18n.t('topics:home.migratedWithSkipped', figures) : i18n.t('topics:home.migrated', figures),
    // `finally` refreshes the wiki even when only some topics were discarded, and still passes the
    // failure on to the notice.
    undo: () => undo().finally(refreshWikiTreeAndIndex),
    failureText: i18n.t('topics:undoFailed'),
  })
  // The lookup is passed as a function and not done here. `TopicBoard` sets this attribute on its
  // columns.
  flashIntoView(() => document.querySelector('[data-status-group="未解答"]'))
  return true
}
