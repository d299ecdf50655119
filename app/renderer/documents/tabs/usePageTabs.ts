// Ties the tabs model to a screen: restores and stores its layout, follows the window's width, takes the keys, and
// lets no page go whose text could not be saved without asking the user.

import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useWideLayout } from '../../navigation/useLayoutStore.ts'
import { useDelayedSave } from '../../platform/useDelayedSave.ts'
import { registerAppContextTabs } from '../../tools/appContext.ts'
import { canClosePages } from '../../wiki/leavingPages.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { type PageTabsAction, pageTabsReducer } from '../../wiki/tabs/pageTabsReducer.ts'
import { loadTabsState, type PageExists, saveTabsState } from '../../wiki/tabs/storedTabs.ts'
import {
  allTabs,
  initialTabsState,
  isSourceTabRel,
  type OpenTabOptions,
  type PageTabsState,
} from '../../wiki/tabs/tabsState.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { useTabKeys } from './useTabKeys.ts'

export const TABS_PERSIST_DELAY_MS = 300

export interface PageTabsOptions {
  storageKey?: string | undefined
  /**
   * Returns whether the page exists. The stored layout is restored once the main page does, and without the pages that
   * do not.
   */
  pageExists?: PageExists | undefined
  /** True if tabs are also in use on a narrow window. */
  anyWidth?: boolean | undefined
}

export interface PageTabs {
  state: PageTabsState
  /** True while tabs are shown and their keys work. */
  enabled: boolean
  /** True once the stored layout has been looked at. A tab that is opened before that would be replaced by it. */
  restored: boolean
  openPeek(rel: string, options?: OpenTabOptions): void
  /**
   * Runs an action. One that takes a page off the screen saves it first. Resolves to false when that failed and the
   * user chose to stay.
   */
  dispatch(action: PageTabsAction): Promise<boolean>
}

export function usePageTabs(mainRel: string, options: PageTabsOptions = {}): PageTabs {
  const { storageKey, pageExists, anyWidth = false } = options
  const { state, apply, dispatch } = useGuardedTabs(mainRel)
  const enabled = useTabsInUse(useWideLayout() || anyWidth, state)
  const { schedule, flush } = useDelayedSave(TABS_PERSIST_DELAY_MS)
  const [restoredKey, setRestoredKey] = useState<string | null>(null)
  const restored = storageKey === undefined || restoredKey === storageKey

  // The main tab has followed a rename of its page: the layout stays as it is, and is stored under the new key.
  const areTabsOfPage = allTabs(state).some(({ main, rel }) => main && rel === mainRel)
  if (areTabsOfPage && !restored && restoredKey !== null) setRestoredKey(storageKey)

  const reset = useEffectEvent(() => {
    if (enabled && areTabsOfPage) return
    setRestoredKey(null)
    apply({ type: 'reset', rel: mainRel })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the occasions
  useLayoutEffect(() => reset(), [enabled, mainRel])

  useLayoutEffect(() => {
    if (!enabled || restored || (pageExists && !pageExists(mainRel))) return
    const stored = loadTabsState(storageKey, mainRel, pageExists ?? (() => true))
    if (stored) apply({ type: 'replace', state: stored })
    setRestoredKey(storageKey)
  }, [enabled, restored, storageKey, mainRel, pageExists, apply])

  useEffect(() => {
    if (enabled && restored && storageKey !== undefined) schedule(() => saveTabsState(storageKey, state))
    else void flush()
  }, [enabled, restored, storageKey, state, schedule, flush])

  const [owner] = useState(() => ({}))
  useEffect(() => registerAppContextTabs(mainRel, enabled ? state : null, owner), [mainRel, enabled, state, owner])
  useEffect(() => () => registerAppContextTabs(mainRel, null, owner), [mainRel, owner])

  useTabKeys(enabled, state, dispatch)

  const openPeek = useCallback<PageTabs['openPeek']>((rel, asked) => apply({ ...asked, type: 'open', rel }), [apply])
  return { state, enabled, restored, openPeek, dispatch }
}

function useGuardedTabs(mainRel: string) {
  const [state, setState] = useState(() => initialTabsState(mainRel))
  // The state after the last action: several may come before the next render, and each must be judged by what the one
  // before it left.
  const latest = useRef(state)
  const leaving = useRef(new Set<string>())

  const apply = useCallback((action: PageTabsAction) => {
    latest.current = pageTabsReducer(latest.current, action)
    setState(latest.current)
  }, [])

  const dispatch = useCallback(
    async (action: PageTabsAction) => {
      const rels = pagesLeftBy(latest.current, action)
      if (rels.length > 0) {
        // A second press while the first still waits must not ask a second time.
        if (rels.some((rel) => leaving.current.has(rel))) return false
        for (const rel of rels) leaving.current.add(rel)
        const mayLeave = await canClosePages(rels).finally(() => {
          for (const rel of rels) leaving.current.delete(rel)
        })
        if (!mayLeave) return false
      }
      apply(action)
      return true
    },
    [apply],
  )
  return { state, apply, dispatch }
}

function pagesLeftBy(state: PageTabsState, action: PageTabsAction): string[] {
  if (action.type === 'renameRel') return []
  const staying = sidePageRels(pageTabsReducer(state, action))
  return sidePageRels(state).filter((rel) => !staying.includes(rel))
}

function sidePageRels(state: PageTabsState): string[] {
  return allTabs(state).flatMap(({ rel, main }) => (main || isSourceTabRel(rel) ? [] : [rel]))
}

/**
 * Returns whether tabs are in use. A window that becomes narrow keeps them until all are saved: resizing is no moment
 * for a question.
 */
function useTabsInUse(hasRoom: boolean, state: PageTabsState): boolean {
  const [lingers, setLingers] = useState(hasRoom)
  const stopLingering = useEffectEvent(() => setLingers(hasRoom))

  useEffect(() => {
    const { root } = useWikiStore.getState()
    if (hasRoom || root === null) setLingers(hasRoom)
    else void saveOpenPages(root, sidePageRels(state)).then((isSaved) => isSaved && stopLingering())
  }, [hasRoom, state])

  return hasRoom || lingers
}
