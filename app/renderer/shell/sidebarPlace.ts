// Finds the sidebar's entry for the current page.

import { fromTopicRel, type RouteEntry, type Tab } from '../navigation/routes.ts'
import { currentRoute, type NavigationStack } from './navigationStack.ts'
import type { SidebarProps } from './sidebar/props.ts'

type SidebarPlace = Pick<
  SidebarProps,
  'activeTab' | 'topicsHomeActive' | 'materialsActive' | 'currentRel' | 'feedsRoute'
>

/**
 * A source opened from a topic keeps that topic as currentRel and leaves materialsActive false;
 * one opened from elsewhere does the reverse. The two therefore never compete for the mark.
 */
export function sidebarPlace(stack: NavigationStack): SidebarPlace {
  const route = currentRoute(stack)
  const feedsRoute = feedsRouteOf(route)
  return {
    activeTab: feedsRoute ? 'feeds' : nearestTab(stack),
    topicsHomeActive: route.page === 'tab' && route.tab === 'questions',
    materialsActive: route.page === 'materials' || (route.page === 'reader' && fromTopicRel(route.from) === null),
    currentRel: route.page === 'wiki' ? route.rel : route.page === 'reader' ? fromTopicRel(route.from) : null,
    feedsRoute,
  }
}

/**
 * Pages such as a topic or a source have no tab of their own, so the last tab below them counts: a
 * topic opened over "questions" gives "questions". A stack without a tab gives "home".
 */
function nearestTab(stack: NavigationStack): Tab {
  return stack.findLast((entry) => entry.page === 'tab')?.tab ?? 'home'
}

/**
 * Any result but null also makes "feeds" the active tab.
 */
function feedsRouteOf(route: RouteEntry): SidebarProps['feedsRoute'] {
  if (route.page === 'feedItem') return 'item'
  if (route.page === 'feedManager') return 'manager'
  return route.page === 'tab' && route.tab === 'feeds' ? 'list' : null
}
