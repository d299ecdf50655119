// The current route, and before it the routes to which Back leads. There is no address bar: this is the whole history.

import { create } from 'zustand'
import type { RouteEntry } from '../navigation/routes.ts'
import { isOutputDocRel } from '../wiki/paths.ts'
import { type RelMove, useWikiStore } from '../wiki/useWikiStore.ts'

/** Never empty. */
export type NavigationStack = readonly [RouteEntry, ...RouteEntry[]]

export function currentRoute(stack: NavigationStack): RouteEntry {
  return stack.at(-1) ?? stack[0]
}

interface NavigationState {
  stack: NavigationStack
  push(entry: RouteEntry): void
  /** Does nothing at the first entry. */
  back(): void
  replace(entry: RouteEntry): void
  reset(entry: RouteEntry): void
  rewrite(rewrite: (entry: RouteEntry) => RouteEntry): void
}

export const useNavigationStack = create<NavigationState>()((set) => ({
  stack: [{ page: 'tab', tab: 'home' }],
  push: (entry) => set(({ stack }) => ({ stack: [...stack, entry] })),
  back: () => set(({ stack }) => ({ stack: withoutLast(stack) })),
  replace: (entry) => set(({ stack }) => ({ stack: withLast(stack, entry) })),
  reset: (entry) => set({ stack: [entry] }),
  rewrite: (rewrite) => set(({ stack }) => ({ stack: rewritten(stack, rewrite) })),
}))

function withoutLast(stack: NavigationStack): NavigationStack {
  const [first, ...others] = stack
  return others.length > 0 ? [first, ...others.slice(0, -1)] : stack
}

function withLast(stack: NavigationStack, entry: RouteEntry): NavigationStack {
  return stack.length > 1 ? [...withoutLast(stack), entry] : [entry]
}

/** Returns the list itself when no entry changed. */
function rewritten(stack: NavigationStack, rewrite: (entry: RouteEntry) => RouteEntry): NavigationStack {
  const [first, ...others] = stack
  const changed: NavigationStack = [rewrite(first), ...others.map(rewrite)]
  return changed.every((entry, place) => entry === stack[place]) ? stack : changed
}

/** Updates the routes when pages of the folder get new paths. */
export function followPageMoves(): () => void {
  return useWikiStore.subscribe(({ root, lastRelMoves }, before) => {
    if (!lastRelMoves || lastRelMoves === before.lastRelMoves || lastRelMoves.root !== root) return
    useNavigationStack.getState().rewrite((entry) => movedRoute(entry, lastRelMoves.moves))
  })
}

/** A page that was moved among the summaries gets the route of a summary. */
function movedRoute(entry: RouteEntry, moves: readonly RelMove[]): RouteEntry {
  if (entry.page !== 'wiki' && entry.page !== 'outputDoc') return entry
  const rel = moves.find(({ from }) => from === entry.rel)?.to
  if (rel === undefined) return entry
  return isOutputDocRel(rel) ? { page: 'outputDoc', rel } : { ...entry, rel }
}
