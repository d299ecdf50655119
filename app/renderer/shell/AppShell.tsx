// The whole window: the sidebar, the page of the current route, and the dialogs and notices above them.

import { useCallback, useEffect, useState } from 'react'
import { AgentPanel } from '../assistant/AgentPanel.tsx'
import { ALL_FEEDS } from '../feeds/scope.ts'
import { GitHistoryDialog } from '../filing/GitHistoryDialog.tsx'
import { useTranslation, useUiLanguage } from '../i18n/index.ts'
import { ImportModal } from '../materials/importDialog/ImportModal.tsx'
import { useTopicImports } from '../navigation/useTopicImports.ts'
import { isAgentAvailable } from '../platform/index.ts'
import { readOpenFlag, store } from '../platform/pageStorage.ts'
import { ApiKeySettingsDialog } from '../settings/ApiKeySettingsDialog.tsx'
import { OnboardingKeysDialog } from '../settings/OnboardingKeysDialog.tsx'
import { UpdateDialog } from '../settings/update/UpdateDialog.tsx'
import { useStartupUpdateCheck } from '../settings/update/useStartupUpdateCheck.ts'
import { useUpdateStore } from '../settings/update/useUpdateStore.ts'
import { Toaster } from '../ui/index.ts'
import { useTodoTopicSync } from '../wiki/todos/useTodoTopicSync.ts'
import { CurrentPage } from './CurrentPage.tsx'
import { openFeeds } from './feedsNavigation.ts'
import { openFromTab, openPage, openTopic, readerBack, resetToTab } from './navigation.ts'
import { currentRoute, useNavigationStack } from './navigationStack.ts'
import { PAGE_PANEL_ID } from './sidebar/props.ts'
import { Sidebar } from './sidebar/Sidebar.tsx'
import { sidebarPlace } from './sidebarPlace.ts'
import { startShell } from './startShell.ts'
import { TopBar } from './TopBar.tsx'

/**
 * The stored value is the text "true" or "false", written by changeSidebar and read once when the
 * shell mounts.
 */
const SIDEBAR_OPEN_KEY = 'velto.sidebar.open'

/**
 * Shared by the sidebar and the reader's top bar. Standing outside the component, the functions
 * stay the same from one render to the next.
 */
const openers = {
  onOpenWorkbenchHome: () => resetToTab('home'),
  onOpenTopicsHome: () => resetToTab('questions'),
  // Materials is a page and not a tab, so it is opened from the home tab.
  onOpenMaterials: () => openFromTab('home', { page: 'materials' }),
  onOpenTopic: openTopic,
}

/**
 * The navigation stack decides what is shown: the current route picks the page and whether the top
 * bar is there, and the stack gives the sidebar its place. The dialogs stand outside the element
 * with the language key, so a change of language mounts the page again but leaves them and the
 * state held here alone.
 */
export function AppShell() {
  const { t } = useTranslation('app')
  const language = useUiLanguage()
  const stack = useNavigationStack((state) => state.stack)
  // The function form reads the storage for the first render only; later changes go through
  // changeSidebar.
  const [sidebarOpen, setSidebarOpen] = useState(() => readOpenFlag(SIDEBAR_OPEN_KEY))
  const [settingsOpen, setSettingsOpen] = useState(false)
  // The page and the import dialog get the same object. MaterialsPage therefore opens the dialog
  // rendered below by calling setDialogOpen(true).
  const imports = useTopicImports()
  // Whether the dialog is open is held in the store, because the button of the update notice opens
  // it from outside React.
  const { update, dialogOpen, setDialogOpen, postpone } = useUpdateStore()
  // Runs after the shell has mounted. If startShell returns a function, React calls it as the
  // clean-up on unmounting.
  useEffect(startShell, [])
  // Belongs in a component that outlives the pages: unmounting clears the timer, so in a page the
  // check would be lost when the user moves on within the first 8 seconds.
  useStartupUpdateCheck()
  useTodoTopicSync()

  // Changes the state and the storage together, so that the next start finds the last choice. The
  // empty list holds because the setter and the key do not change.
  const changeSidebar = useCallback((open: boolean) => {
    setSidebarOpen(open)
    store(SIDEBAR_OPEN_KEY, String(open))
  }, [])

  // Derived on each render and not kept as state, so it cannot differ from the stack.
  const route = currentRoute(stack)
  return (
    <>
      <div className="flex h-full">
        <Sidebar
          {...openers}
          {...sidebarPlace(stack)}
          open={sidebarOpen}
          onOpenChange={changeSidebar}
          onOpenFeeds={() => openFeeds(ALL_FEEDS)}
          onOpenFeedsView={(view) => openFeeds(ALL_FEEDS, view)}
          onOpenFeedFolder={(folderId) => openFeeds({ kind: 'folder', folderId })}
          onOpenSettings={() => setSettingsOpen(true)}
        />
        {/* The key mounts the page again when the user changes the language. */}
        <div key={language} className="flex min-w-0 flex-1 flex-col">
          {route.page === 'reader' && (
            <TopBar {...openers} bookId={route.bookId} from={route.from} onBack={readerBack} />
          )}
          <main id={PAGE_PANEL_ID} className="flex min-h-0 flex-1 flex-col">
            <CurrentPage route={route} imports={imports} />
          </main>
        </div>
      </div>
      <ImportModal open={imports.dialogOpen} onOpenChange={imports.setDialogOpen} onImported={imports.onImported} />
      <ApiKeySettingsDialog open={settingsOpen} onOpenChange={setSettingsOpen} />
      <UpdateDialog open={dialogOpen} onOpenChange={setDialogOpen} update={update} onPostpone={postpone} />
      <GitHistoryDialog />
      <OnboardingKeysDialog onOpenSettings={() => setSettingsOpen(true)} />
      {/* A notice stands below the tabs where there are any. */}
      <Toaster
        containerAriaLabel={t('notices')}
        className="[body:has([data-tab-strip])_&[data-y-position=top]]:top-23!"
      />
      {isAgentAvailable() && <AgentPanel onOpenPage={openPage} />}
    </>
  )
}
