// A picture from outside can hold the page for hours. The shell then ends the page's process and loads a new page in
// the same window. That starts on the overview, names what did not respond, and does not open it again by itself. For
// this each page notes what it shows.

import type { AppView } from '@quillmere/core/tools/appContext.ts'
import { toast } from 'sonner'
import type { FeedView } from '../feeds/feed.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { i18n } from '../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../i18n/shortened.ts'
import { readForWindow, storeForWindow } from '../platform/pageStorage.ts'
import { appContextTabSets, onAppContextChange } from '../tools/appContext.ts'
import { closeStoredTabsInFront } from '../wiki/tabs/storedTabs.ts'

const SHOWN_KEY = 'velto.shown'

interface ShownPlace {
  /** The title of a page, a source or an item. */
  title: string | undefined
  /** The key of the text that names the screen, since the user may have another language when the notice is shown. */
  screen: ScreenName
  /** The tabs in front beside the screen's own page, which would be restored with it. */
  tabs: string[]
}

const FEED_VIEW_NAMES = {
  digest: 'sidebar:dailyDigest',
  stream: 'sidebar:allItems',
  manage: 'sidebar:manageSources',
} as const satisfies Record<FeedView, string>

const VIEW_NAMES = {
  home: 'sidebar:overview',
  materials: 'sidebar:sources',
  reader: 'sidebar:sources',
  feed_item: 'sidebar:allItems',
  digest: 'sidebar:dailyDigest',
  feed_manager: 'sidebar:manageSources',
  topic: 'sidebar:topics',
  document: 'sidebar:topics',
  other: 'sidebar:topics',
} as const satisfies Record<Exclude<AppView, 'feeds'>, string>

type ScreenName = (typeof FEED_VIEW_NAMES)[FeedView] | (typeof VIEW_NAMES)[keyof typeof VIEW_NAMES]

/** Returns the way to stop noting what is shown. */
export function tellOfFrozenPlace(): () => void {
  const left = readForWindow(SHOWN_KEY)
  if (left !== null) tell(JSON.parse(left))

  let hasLeft = false
  let notesBegun = 0
  let noteStored = 0
  async function note(): Promise<void> {
    const number = ++notesBegun
    const place = JSON.stringify(await shownPlace())
    // The title of an old item is read from the database, which can take longer than the note of the next place.
    if (hasLeft || number < noteStored) return
    noteStored = number
    storeForWindow(SHOWN_KEY, place)
  }
  const stopFollowing = onAppContextChange(() => void note())
  void note()

  function leave(): void {
    hasLeft = true
    storeForWindow(SHOWN_KEY, null)
  }
  // A frozen page never gets this event; one that is reloaded does.
  window.addEventListener('pagehide', leave)
  return () => {
    stopFollowing()
    window.removeEventListener('pagehide', leave)
    leave()
  }
}

function tell({ title, screen, tabs }: ShownPlace): void {
  closeStoredTabsInFront(tabs)
  const name = title ? shortened(title, NOTICE_TITLE_LENGTH.long) : i18n.t(screen)
  toast.warning(i18n.t('app:frozenPlace', { name }), {
    duration: Number.POSITIVE_INFINITY,
    action: { label: i18n.t('app:common.ok'), onClick: () => {} },
  })
}

async function shownPlace(): Promise<ShownPlace> {
  const { captureAppContext } = await import('../tools/captureAppContext.ts')
  const { view = 'other', page, book, feed_item, topic } = await captureAppContext()
  return {
    title: (page ?? book ?? feed_item)?.title ?? topic,
    screen: view === 'feeds' ? FEED_VIEW_NAMES[useInboxStore.getState().feedView] : VIEW_NAMES[view],
    tabs: appContextTabSets().flatMap(({ shownBeside }) => shownBeside),
  }
}
