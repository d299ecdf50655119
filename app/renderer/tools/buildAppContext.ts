// Puts what the user has open into the words of `get_app_context`. Things without a known title are left out.

import { type AppContext, SELECTION_MAX_CHARS } from '@quillmere/core/tools/appContext.ts'
import { PAGE_TYPE_LABEL } from '@quillmere/core/tools/browseTopics/vocabulary.ts'
import { bookShortId, feedItemShortId } from '@quillmere/core/tools/shortIds.ts'
import type { UiLanguage } from '../i18n/index.ts'
import { fromTopicRel, type RouteEntry } from '../navigation/routes.ts'
import { bookIdFromTabRel, feedItemIdOfTab } from '../wiki/tabs/tabsState.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { type AppContextTabs, DIGEST_MAIN_TAB, FEED_ITEMS_MAIN_TAB } from './appContext.ts'

/**
 * These two kinds are for tabs that are no wiki pages; pages take theirs from PAGE_TYPE_LABEL.
 * Neither depends on uiLanguage.
 */
const BOOK_KIND_LABEL = '原文'
const FEED_TAB_KIND = '订阅文章'

/**
 * All that the builder reads, as plain values and lookups, so that it stays synchronous and can be
 * tested without stores. A lookup answers undefined for what it does not know, and the fact is
 * then left out.
 */
export interface AppContextSources {
  route: RouteEntry | null
  tabSets: readonly AppContextTabs[]
  digest: string | null
  uiLanguage: UiLanguage
  capturedAt: string
  selection: string | null
  pageByRel(rel: string): Pick<WikiPageEntry, 'title' | 'type'> | undefined
  bookById(bookId: string): { title: string } | undefined
  feedItemById(itemId: string): { title: string } | undefined
}

type Facts = Partial<AppContext>

/**
 * Without a route or a selection the spreads add nothing, so those keys are absent instead of null
 * or undefined.
 */
export function buildAppContext(sources: AppContextSources): AppContext {
  const selection = clipSelection(sources.selection)
  return {
    app_running: true,
    captured_at: sources.capturedAt,
    ui_language: sources.uiLanguage,
    ...(sources.route && routeFacts(sources.route, sources)),
    ...(selection && { selection }),
  }
}

/**
 * Gives undefined for null and for text that is only white space. The limit counts characters, and
 * the ellipsis comes on top of it.
 */
export function clipSelection(text: string | null): string | undefined {
  // The text is cut before it is split into characters: a whole book may be selected, and no character is longer than
  // two units.
  const characters = [...(text ?? '').trim().slice(0, 2 * SELECTION_MAX_CHARS + 1)]
  // The one extra unit kept above reveals that text was cut. With a limit of 2,000, 4,001 units
  // are kept: 2,001 two-unit characters become 2,000 whole ones and one half. That makes 2,001
  // entries, so the ellipsis is added, and the half is dropped here.
  const shown = characters.slice(0, SELECTION_MAX_CHARS).join('')
  return characters.length > SELECTION_MAX_CHARS ? `${shown}…` : shown || undefined
}

/**
 * The switch has no default, so under strict checks a new kind of page does not compile until it
 * has a case here.
 */
function routeFacts(route: RouteEntry, sources: AppContextSources): Facts {
  switch (route.page) {
    case 'tab':
      if (route.tab === 'feeds') return feedsFacts(sources)
      return { view: route.tab === 'home' ? 'home' : 'other' }
    case 'materials':
      return { view: 'materials' }
    case 'reader': {
      // The topic is named only if the origin is a known page of type question; otherwise the view
      // is still the reader, just without a topic.
      const origin = sources.pageByRel(fromTopicRel(route.from) ?? '')
      return {
        view: 'reader',
        ...bookFacts(route.bookId, sources),
        ...(origin?.type === 'question' && { topic: origin.title }),
      }
    }
    case 'feedItem':
      return feedItemFacts(route.itemId, sources)
    case 'feedManager':
      return { view: 'feed_manager' }
    case 'wiki':
    case 'outputDoc':
      return documentFacts(route.rel, sources)
  }
}

function documentFacts(mainRel: string, sources: AppContextSources): Facts {
  const main = sources.pageByRel(mainRel)
  if (!main) return { view: 'other' }
  // The tabs are looked up by their main page because those of another page may still be
  // registered. Without a match the page itself counts as focused and no tabs are listed.
  const tabSet = tabSetOf(mainRel, sources)
  const focusedRel = tabSet?.focusedRel ?? mainRel
  const tabs = tabSet?.tabs ?? []
  if (main.type !== 'question')
    return { view: 'document', ...focusFacts(focusedRel, sources), ...tabFacts(tabs, sources) }
  // A topic's own tab shows its listing, which is no page.
  const besideTopic = tabs.filter((tab) => !tab.main)
  // With Lakes as the topic and a book tab in front, the book is added as the focus, while Silt
  // and the book are listed as open tabs. When the topic's own tab is in front, there is no focus
  // to add.
  return {
    view: 'topic',
    topic: main.title,
    ...(focusedRel !== mainRel && focusFacts(focusedRel, sources)),
    ...tabFacts(besideTopic, sources),
  }
}

function feedsFacts(sources: AppContextSources): Facts {
  // The item list comes before the briefing when both are registered. Their main tabs need no
  // filter: no lookup finds a title for them, so tabFacts drops them.
  const tabSet = tabSetOf(FEED_ITEMS_MAIN_TAB, sources) ?? tabSetOf(DIGEST_MAIN_TAB, sources)
  const openTabs = tabFacts(tabSet?.tabs ?? [], sources)
  const itemId = feedItemIdOfTab(tabSet?.focusedRel ?? undefined)
  // An item in front wins over an open briefing, even if its title is unknown.
  if (itemId) return { ...feedItemFacts(itemId, sources), ...openTabs }
  return sources.digest ? { view: 'digest', digest: sources.digest, ...openTabs } : { view: 'feeds', ...openTabs }
}

/**
 * An ID of a book is never looked up as a page: if the book is unknown, the result is empty.
 */
function focusFacts(rel: string, sources: AppContextSources): Facts {
  const bookId = bookIdFromTabRel(rel)
  if (bookId !== null) return bookFacts(bookId, sources)
  const page = sources.pageByRel(rel)
  return page ? { page: { title: page.title, kind: PAGE_TYPE_LABEL[page.type], path: rel } } : {}
}

function bookFacts(bookId: string, { bookById }: AppContextSources): Facts {
  const book = bookById(bookId)
  return book ? { book: { title: book.title, short_id: bookShortId(bookId) } } : {}
}

function feedItemFacts(itemId: string, { feedItemById }: AppContextSources): Facts {
  const item = feedItemById(itemId)
  // The view stays feed_item when the item is not found; only its title and short ID are missing.
  return { view: 'feed_item', ...(item && { feed_item: { title: item.title, short_id: feedItemShortId(itemId) } }) }
}

function tabFacts(tabs: AppContextTabs['tabs'], sources: AppContextSources): Facts {
  // Tabs that describeTab cannot name vanish here, and if none remain, open_tabs is left out
  // instead of being an empty list.
  const described = tabs.flatMap(({ rel }) => describeTab(rel, sources) ?? [])
  return described.length > 0 ? { open_tabs: described } : {}
}

function describeTab(rel: string, sources: AppContextSources): { title: string; kind: string } | undefined {
  // Copies the title alone, since the lookups may return whole store entries.
  const withKind = (shown: { title: string } | undefined, kind: string) => shown && { title: shown.title, kind }
  const [bookId, itemId] = [bookIdFromTabRel(rel), feedItemIdOfTab(rel)]
  if (bookId !== null) return withKind(sources.bookById(bookId), BOOK_KIND_LABEL)
  if (itemId !== null) return withKind(sources.feedItemById(itemId), FEED_TAB_KIND)
  const page = sources.pageByRel(rel)
  return page && withKind(page, PAGE_TYPE_LABEL[page.type])
}

function tabSetOf(mainRel: string, { tabSets }: AppContextSources): AppContextTabs | undefined {
  return tabSets.find((tabSet) => tabSet.mainRel === mainRel)
}
