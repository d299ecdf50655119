// Tab layouts written as one line, for tests: "M +a b* |> c*" has two panes. M is the main tab, "+" marks a pinned tab,
// "*" a pane's active tab, ">" the focused pane. Each tab's id is its rel; the panes are "left" and "right".

import { newMainTab, newTab, type PageTabsState } from '../tabs/tabsState.ts'

export function tabsFrom(line: string): PageTabsState {
  const parts = line.split('|')
  const panes = parts.map((part, place) => {
    const words = part.replace('>', '').trim().split(' ')
    const relOf = (word: string) => word.replace(/[+*]/g, '')
    const tabs = words.map((word) =>
      relOf(word) === 'M' ? newMainTab('M', 'M') : { ...newTab(relOf(word), relOf(word)), pinned: word.includes('+') },
    )
    return { id: place === 0 ? 'left' : 'right', tabs, activeId: relOf(words.find((word) => word.includes('*')) ?? '') }
  })
  return { panes, focusedPane: parts[1]?.includes('>') ? 'right' : 'left', closed: [], anchor: null, seq: 1 }
}

/** Returns the layout as a line. The left pane has the focus unless the right one is marked. */
export function lineOf({ panes, focusedPane }: PageTabsState): string {
  const [left, right] = panes.map(({ tabs, activeId }) =>
    tabs.map((tab) => `${tab.pinned && !tab.main ? '+' : ''}${tab.rel}${tab.id === activeId ? '*' : ''}`).join(' '),
  )
  return right === undefined ? `${left}` : `${left} |${panes[1]?.id === focusedPane ? '>' : ''} ${right}`
}
