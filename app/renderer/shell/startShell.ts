// What starts as soon as the shell is mounted, in this order. A step that fails does not stop the others.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { getDb } from '../db/index.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { i18n, initUiLanguageFromDb } from '../i18n/index.ts'
import { registerExtensionImportListener } from '../library/import/extensionImport.ts'
import { DISK_FULL } from '../library/import/importErrors.ts'
import { startResumingDeepParses } from '../library/resumeDeepParses.ts'
import { startResumingTranscriptions } from '../library/transcription/resumeTranscriptions.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { isDesktop } from '../platform/index.ts'
import { setAppContextRoute } from '../tools/appContext.ts'
import { registerToolCallListener } from '../tools/toolCalls.ts'
import { tellOfMissingCommits } from '../wiki/commitNotice.ts'
import { moveKeptTextsWithPages } from '../wiki/keptTexts.ts'
import { askBeforeClosingUnsaved } from '../wiki/leavingPages.ts'
import { startWikiMigrations } from '../wiki/migrations/startMigrations.ts'
import { loadPictureSites } from '../wiki/pictureSites.ts'
import { finishCutOffRename } from '../wiki/rename/finishRename.ts'
import { offerTextsOfDeletedPages } from '../wiki/textsOfDeletedPages.ts'
import { followWikiRoot } from '../wiki/useWikiIndexStore.ts'
import { followInboxRequests } from './feedsNavigation.ts'
import { tellOfFrozenPage } from './frozenPage.ts'
import { currentRoute, followPageMoves, useNavigationStack } from './navigationStack.ts'
import { preloadPages } from './pages.ts'

/** Returns a function that stops everything again. */
export function startShell(): () => void {
  void registerExtensionImportListener()
  const stopSharing = shareRoute()
  const stopNoting = tellOfFrozenPage()
  // The three loads run side by side. `allSettled` waits for all of them and fulfils even if one
  // fails, so whoever waits for `loading` needs no handler for a rejection. The inbox logs its own
  // failure before it gets here.
  const loading = Promise.allSettled([
    useInboxStore
      .getState()
      .init()
      .catch((error) => console.error('[inbox] failed to load feeds:', error)),
    useBookStore.getState().loadBooks(),
    initUiLanguageFromDb(),
  ])
  void registerToolCallListener(loading)
  const stopNamingSources = nameSourcesInNewLanguage()
  // Only a failure matters here: it becomes a lasting message instead of an unhandled rejection.
  // The steps below do not wait for the database to open.
  if (isDesktop()) getDb().catch(tellOfClosedLibrary)
  loadPictureSites().catch((error) => console.warn('[wiki] could not read the allowed sites:', error))
  const stopFollowingWiki = followWikiRoot()
  const stopTelling = tellOfMissingCommits()
  const stopMigrating = startWikiMigrations()
  const stopFollowingMoves = followPageMoves()
  const stopMovingKeptTexts = moveKeptTextsWithPages()
  // The rename comes first: a kept text follows its page.
  finishCutOffRename()
    .catch((error) => console.warn('[wiki] could not look for a cut-off rename:', error))
    .then(offerTextsOfDeletedPages)
    .catch((error) => console.warn('[wiki] could not look for texts of deleted pages:', error))
  const stopAsking = askBeforeClosingUnsaved()
  const stopFollowingRequests = followInboxRequests()
  const stopResuming = startResumingDeepParses()
  const stopTranscribing = startResumingTranscriptions()
  // Preloading waits for an idle moment, so it does not compete with the steps above. The handle
  // lets the stop function cancel it while it is still waiting; after it has run, cancelling does
  // nothing.
  const preloading = requestIdleCallback(preloadPages)
  // Stops in the reverse of the starting order, so that a step ends before those that were started
  // ahead of it.
  return () => {
    cancelIdleCallback(preloading)
    stopTranscribing()
    stopResuming()
    stopFollowingRequests()
    stopAsking()
    stopMovingKeptTexts()
    stopFollowingMoves()
    stopMigrating()
    stopTelling()
    stopFollowingWiki()
    stopNamingSources()
    stopNoting()
    stopSharing()
  }
}

/** A source without a title is called so in the user's language. */
function nameSourcesInNewLanguage(): () => void {
  // Kept in a constant because `off` removes a listener only if it gets the same function as `on`
  // did.
  const rename = () => void useBookStore.getState().loadBooks()
  i18n.on('languageChanged', rename)
  return () => i18n.off('languageChanged', rename)
}

/** Explains why every screen is empty: without the database it looks as if everything were lost. */
function tellOfClosedLibrary(error: unknown): void {
  // The fixed id makes a repeated failure replace the message instead of stacking a second one,
  // and the infinite duration keeps it from disappearing by itself. Retry reloads the window,
  // which runs the whole start again, with a new attempt to open the database.
  toast.error(i18n.t(DISK_FULL.test(messageOf(error)) ? 'app:closedLibrary.diskFull' : 'app:closedLibrary.other'), {
    id: 'closedLibrary',
    duration: Number.POSITIVE_INFINITY,
    action: { label: i18n.t('app:closedLibrary.retry'), onClick: () => location.reload() },
  })
}

/** Tells the assistant which page the user sees. */
function shareRoute(): () => void {
  // The subscription reports only later changes, so the route that is already open must be set by
  // hand. Otherwise the assistant would know no page until the user navigates.
  setAppContextRoute(currentRoute(useNavigationStack.getState().stack))
  return useNavigationStack.subscribe(({ stack }) => setAppContextRoute(currentRoute(stack)))
}
