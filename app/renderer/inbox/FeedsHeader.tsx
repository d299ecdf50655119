// The header of every screen of the feeds, and the buttons that several of them have in it.

import { ChevronLeft, ChevronRight, Minimize2, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { toast } from 'sonner'
import { logLoadFailure } from '../feeds/store/inboxLists.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { useTranslation } from '../i18n/index.ts'
import { cn, IconButton, ScreenHeader } from '../ui/index.ts'
import { PageBreadcrumb } from '../widgets/PageBreadcrumb.tsx'

/** An item that is read in focus mode. */
export interface ItemFocus {
  /**
   * Shown as the last crumb, after the feeds crumb and the list label.
   */
  title: string
  /**
   * Runs from the feeds crumb, the list crumb and the minimize button. The header only displays
   * the Esc hint and binds no key itself.
   */
  onExit(): void
}

/**
 * The same props serve both states of the header: focus decides which breadcrumb is drawn, while
 * actions are passed on in either case.
 */
export interface FeedsHeaderProps {
  /**
   * The name of the current list. It is the last crumb normally and the middle one in focus mode,
   * where the item's title follows it.
   */
  label: string
  /** Called for a click on the label; in focus mode, after focus mode has ended. */
  onLabelClick?: (() => void) | undefined
  /**
   * Null and undefined both mean that no item is in focus mode. FeedItemsWorkspace passes null
   * then, and otherwise a title with the function that ends focus mode.
   */
  focus?: ItemFocus | null | undefined
  actions?: ReactNode
}

/**
 * Draws one of two breadcrumbs. Normally it is feeds and label, and only the label can react to a
 * click. With focus set, the item's title is added, both earlier crumbs become ways out of focus
 * mode, and an exit button with the Esc hint follows.
 */
export function FeedsHeader({ label, onLabelClick, focus, actions }: FeedsHeaderProps) {
  const { t } = useTranslation('feeds')
  // The crumb for the list has two jobs in focus mode: end it, then do what a click on the label
  // does normally. FeedItemsWorkspace gives onLabelClick only while an item tab is active, so
  // without it the click just ends focus mode.
  function leaveFocusForList(): void {
    // Must come before the label's handler, as onLabelClick is promised to run after focus mode
    // has ended. The optional call is needed because this function is created on renders without
    // focus too, although only the focus breadcrumb uses it.
    focus?.onExit()
    onLabelClick?.()
  }
  return (
    <ScreenHeader actions={actions}>
      {focus ? (
        <PageBreadcrumb
          items={[
            { label: t('nav.feeds'), onClick: focus.onExit },
            { label, onClick: leaveFocusForList },
            { label: focus.title, isTitle: true },
          ]}
          suffix={
            <>
              <IconButton
                size="sm"
                pressed
                label={t('page.exitFocus')}
                hint={t('page.exitFocusTitle')}
                onClick={focus.onExit}
              >
                <Minimize2 />
              </IconButton>
              <span className="shrink-0 text-ink-3 text-small">{t('page.escToExit')}</span>
            </>
          }
        />
      ) : (
        <PageBreadcrumb items={[{ label: t('nav.feeds') }, { label }]} onCurrentClick={onLabelClick} />
      )}
    </ScreenHeader>
  )
}

/**
 * Fetches the feeds on a click and reports the outcome in a toast. The loading flag comes from the
 * shared inbox store rather than local state, so the button is disabled and its icon spins during
 * a load that was started elsewhere as well.
 */
export function RefreshButton() {
  const { t } = useTranslation('feeds')
  // Selects just this flag, so other changes in the store do not render the button again.
  const loading = useInboxStore((state) => state.loading)
  async function refresh(): Promise<void> {
    // Reads the store at the moment of the click, without subscribing to it. A rejection is not
    // caught here: it skips the toasts and reaches logLoadFailure through the click handler.
    const { added, failed } = await useInboxStore.getState().refreshNow({ byHand: true })
    // Failures are tested first, so they are reported even if nothing was added. With added 3 and
    // failed 1 the warning names both numbers; with 3 and 0 the plain toast counts 3; with 0 and 0
    // it says there is nothing new.
    if (failed > 0) toast.warning(t('page.refreshedPartly', { added, failed }))
    else toast(added > 0 ? t('page.refreshed', { count: added }) : t('page.nothingNew'))
  }
  // The click handler attaches the catch because nothing awaits the promise; without it a failed
  // refresh would be an unhandled rejection.
  return (
    <IconButton size="sm" label={t('page.refresh')} disabled={loading} onClick={() => refresh().catch(logLoadFailure)}>
      <RefreshCw className={cn(loading && 'animate-spin motion-reduce:animate-none')} />
    </IconButton>
  )
}

/**
 * The ids on either side of an item, in the shape that adjacentIds returns and PrevNextButtons
 * takes, so the result can be spread straight into the props.
 */
export interface ItemNeighbours {
  /**
   * Undefined for the first item of the order, and for an item that is not in it.
   */
  prevId?: string | undefined
  /**
   * Undefined for the last item of the order, and for an item that is not in it.
   */
  nextId?: string | undefined
}

/** An item that is not in the order has no neighbours. */
export function adjacentIds(order: readonly string[], itemId: string): ItemNeighbours {
  // Finds the first match, so an id listed twice would get the neighbours of its earlier place.
  const place = order.indexOf(itemId)
  // The test for a negative place matters: at -1 the next index would be 0, and an unlisted item
  // would point to the first one. At the ends no test is needed, since reading outside the array
  // gives undefined. In the order a, b, c, item a has no previous id and b as next, while c has b
  // as previous and no next.
  return place < 0 ? {} : { prevId: order[place - 1], nextId: order[place + 1] }
}

/**
 * Knows nothing of the order itself; it only offers the ids it is given. What opening means is up
 * to onOpenItem: FeedItemsWorkspace passes a function that navigates the active tab to the
 * neighbour instead of opening another tab.
 */
export function PrevNextButtons({ prevId, nextId, onOpenItem }: ItemNeighbours & { onOpenItem(itemId: string): void }) {
  const { t } = useTranslation('feeds')
  // Builds the props that both buttons share. A missing id disables the button, and the check
  // inside onClick also narrows the type, so onOpenItem receives a string and not undefined. The
  // const assertion keeps the variant and size as literal types, which a plain object would widen
  // to string.
  const step = (itemId: string | undefined) =>
    ({ variant: 'outline', size: 'sm', disabled: !itemId, onClick: () => itemId && onOpenItem(itemId) }) as const
  return (
    <>
      <IconButton label={t('reader.prev')} keys="K" {...step(prevId)}>
        <ChevronLeft />
      </IconButton>
      <IconButton label={t('reader.next')} keys="J" {...step(nextId)}>
        <ChevronRight />
      </IconButton>
    </>
  )
}
