// The page of the current route, with the shell's functions that it may call.

import type { RouteEntry } from '../navigation/routes.ts'
import type { TopicImports } from '../navigation/useTopicImports.ts'
import { WorkbenchHome } from '../topics/workbench/WorkbenchHome.tsx'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { openFeedItem, openFeedManager, openInbox } from './feedsNavigation.ts'
import {
  goBack,
  openBook,
  openFromTab,
  openPage,
  openSavedBook,
  openTopic,
  readerBack,
  replaceTab,
  resetToTab,
  showRenamedOutputDoc,
} from './navigation.ts'
import { useNavigationStack } from './navigationStack.ts'
import { FeedsPage, MaterialsPage, OutputDocumentPage, QuestionsPage, ReaderPage, TopicPage } from './pages.ts'

/**
 * The case for route.page also narrows the type of the route, which gives each branch its own
 * fields such as bookId or rel. There is no default: a new kind of page needs a case here, or the
 * main area stays empty.
 */
export function CurrentPage({ route, imports }: { route: RouteEntry; imports: TopicImports }) {
  // Selects a boolean, so the page is rendered again when a root appears or goes, but not when one
  // root replaces another.
  const hasWikiRoot = useWikiStore((state) => state.root !== null)
  // Changes the route without adding it to the recently opened places.
  const { replace: replaceSilently } = useNavigationStack.getState()

  switch (route.page) {
    case 'tab':
      if (route.tab === 'home') {
        return (
          <WorkbenchHome
            onOpenPage={openPage}
            onOpenBook={(bookId) => openBook(bookId)}
            onOpenTopic={(rel) => openFromTab('home', { page: 'wiki', rel })}
          />
        )
      }
      if (route.tab === 'questions') {
        return (
          <QuestionsPage
            onOpenPage={openPage}
            onOpenBook={(bookId, from) => openBook(bookId, from)}
            onOpenWorkbenchHome={() => resetToTab('home')}
          />
        )
      }
      // Reached by a tab that is neither home nor questions. The item and manager routes return
      // the same component in the same place, so React keeps the feeds screen mounted, with its
      // state, while the user moves between them.
      return <Feeds view="list" />
    case 'feedItem':
      return <Feeds view="item" itemId={route.itemId} />
    case 'feedManager':
      return <Feeds view="manager" />
    case 'materials':
      return (
        <MaterialsPage
          onOpenWorkbenchHome={() => resetToTab('home')}
          onOpenBook={(bookId) => openBook(bookId, 'materials')}
          onImport={() => imports.setDialogOpen(true)}
        />
      )
    // The key mounts a new reader for another book, so no state passes between books. Once the
    // reader has reached the wanted place, locate is taken out of the route; the bookId is the
    // same, so the reader stays mounted and is not sent there again.
    case 'reader':
      return (
        <ReaderPage
          key={route.bookId}
          bookId={route.bookId}
          from={route.from}
          locate={route.locate}
          onLocated={() => replaceSilently({ ...route, locate: undefined })}
          onBack={readerBack}
          onOpenTopic={openTopic}
          onDeleted={() => openFromTab('home', { page: 'materials' })}
        />
      )
    // Importing is offered only while there is a wiki root. A route with openBook asks the page to
    // open a book; when that is done, the route is replaced by one with only page and rel, so the
    // request is not repeated. Without a request the route is left alone.
    case 'wiki':
      return (
        <TopicPage
          rel={route.rel}
          onBack={goBack}
          onOpenTopicsRoot={() => resetToTab('questions')}
          onOpenPage={openPage}
          onOpenBook={(bookId, options) => openBook(bookId, options?.from, options?.position)}
          onImport={hasWikiRoot ? () => imports.importIntoTopic(route.rel) : undefined}
          openBookRequest={route.openBook}
          onOpenBookHandled={() => route.openBook && replaceSilently({ page: 'wiki', rel: route.rel })}
        />
      )
    // Called without options, onOpenBook passes undefined for both the origin and the position.
    case 'outputDoc':
      return (
        <OutputDocumentPage
          rel={route.rel}
          onBack={goBack}
          onRenamed={showRenamedOutputDoc}
          onOpenPage={openPage}
          onOpenBook={(bookId, options) => openBook(bookId, options?.from, options?.position)}
          onBrowse={() => replaceTab('questions')}
        />
      )
  }
}

/**
 * The union requires an itemId for the item view and allows none for the others. The wrapper
 * around openBook passes on the bookId alone, so a further argument from the screen cannot be
 * taken for the origin.
 */
function Feeds(shown: { view: 'list' | 'manager' } | { view: 'item'; itemId: string }) {
  return (
    <FeedsPage
      {...shown}
      onOpenItem={openFeedItem}
      onOpenManager={openFeedManager}
      onOpenInbox={openInbox}
      onOpenBook={(bookId) => openBook(bookId)}
      onOpenSavedBook={openSavedBook}
      onOpenPage={openPage}
    />
  )
}
