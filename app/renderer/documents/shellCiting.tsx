// The shell's half of a cite session: it opens the source beside the page that waits for passages, marks that pane,
// and puts the layout back when the session ends.

import { useEffect, useEffectEvent, useRef } from 'react'
import { toast } from 'sonner'
import { type CiteSession, useCiteSessionStore } from '../editor/cite/citeSession.ts'
import { i18n, useTranslation } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { Button } from '../ui/index.ts'
import { keepFocus } from '../widgets/keepFocus.ts'
import { findTabByRel, mainPane } from '../wiki/tabs/tabsState.ts'
import type { PageTabs } from './tabs/usePageTabs.ts'

const TARGET_TITLE_LENGTH = 12

/**
 * Reads the store at call time, so the function keeps one identity and can serve as an effect's
 * cleanup as well as be called from event code.
 */
const finish = () => useCiteSessionStore.getState().finish()

export function useShellCiteSession({ state, enabled, dispatch }: PageTabs, onStart: () => void): CiteSession | null {
  const session = useCiteSessionStore((store) => store.session)
  /** True if a session has opened the second pane, which is closed after the last session that follows. */
  const openedPane = useRef(false)
  // The session whose source has already been seen in a tab. It tells a source that was closed
  // from one whose tab is still to appear.
  const sessionWithSource = useRef<CiteSession | null>(null)

  const start = useEffectEvent(({ sourceRel, targetRel }: CiteSession) => {
    if (!enabled) {
      toast(i18n.t('page:shell.tooNarrowToCite'))
      finish()
      return
    }
    // Judged before the dispatch below adds a pane. `||=` keeps the flag when a second session
    // follows the first directly: two panes are open by then, yet one of them is still ours to
    // close.
    openedPane.current ||= state.panes.length === 1
    onStart()
    // If the target page is in no tab, the source opens beside the focused pane.
    dispatch({ type: 'openBeside', rel: sourceRel, from: findTabByRel(state, targetRel)?.pane.id ?? state.focusedPane })
  })
  // Also runs on mount without a session, where the unset flag makes it do nothing. Clearing the
  // flag keeps a later run from closing a pane that the user has split off.
  const end = useEffectEvent(() => {
    const side = openedPane.current && state.panes.find((pane) => pane !== mainPane(state))
    openedPane.current = false
    if (side) dispatch({ type: 'closePane', pane: side.id })
  })
  // One session replacing another runs only `start`, so the second pane stays open between them.
  useEffect(() => (session ? start(session) : end()), [session])

  const isSourceOpen = session !== null && findTabByRel(state, session.sourceRel) !== null
  // On a new session's first pass the source may not be open yet, and the ref does not hold that
  // session, so nothing ends. Once the source has been seen, closing its tab finishes the session.
  useEffect(() => {
    if (isSourceOpen) sessionWithSource.current = session
    else if (session && sessionWithSource.current === session) finish()
  }, [session, isSourceOpen])

  // Returns `finish` as the cleanup: the store outlives this component, so a session would
  // otherwise go on after the shell unmounts.
  useEffect(() => finish, [])
  return session
}

export function CiteBanner({ title, onFinish }: { title: string; onFinish(): void }) {
  const { t } = useTranslation('page')
  return (
    <>
      <div className="absolute inset-0 animate-[breathe_2.4s_ease-in-out_infinite] opacity-75 shadow-[inset_0_0_0_2px_var(--review),inset_0_0_24px_var(--primary-line)] motion-reduce:animate-none" />
      <div
        role="status"
        data-bottom-bar
        className="pointer-events-auto absolute inset-x-0 bottom-12 mx-auto flex h-11 w-fit max-w-[calc(100%-2*var(--disc-lane))] items-center gap-2 rounded-full bg-paper pr-2 pl-4 text-small shadow-menu"
      >
        <span className="truncate">
          {t('shell.citeTo')}{' '}
          <b title={title} className="font-semibold">
            {t('shell.citeTarget', { title: shortened(title, TARGET_TITLE_LENGTH) })}
          </b>
        </span>
        <span className="h-4 w-px shrink-0 bg-line" />
        <Button
          variant="ghost"
          size="sm"
          className="rounded-full font-semibold text-accent"
          onMouseDown={keepFocus}
          onClick={() => onFinish()}
        >
          {t('shell.done')}
        </Button>
      </div>
    </>
  )
}
