// Everything around the drawing, for each of the map's four modes: header, toolbar, alert, status and empty states.

import { Maximize2, X } from 'lucide-react'
import { memo, type ReactNode, type Ref, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, EmptyState, IconButton, Spinner } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { DetailsCard } from './DetailsCard.tsx'
import { MapLegend } from './drawing/MapGlyph.tsx'
import { IndicatorChips } from './IndicatorChips.tsx'
import { MapControls } from './MapControls.tsx'
import { MapSurface } from './MapSurface.tsx'
import { MapBreadcrumb, MapToolbar } from './MapToolbar.tsx'
import { focusedRegionOf, isLocal, isOutputEmpty, type MapMode, tierOf } from './model/mapState.ts'
import { useMap, useMapState } from './useMap.ts'
import { useModalKeys } from './useModalFocus.ts'

/** Aligns the toolbar, the alert and the parts over the drawing with the left edge of the header above them. */
const INSETS = { modal: 'px-5', full: 'px-gutter', local: 'px-4', bare: 'px-2' }

/**
 * These are plain values apart from the ref, so the shallow comparison of memo is enough to skip a
 * render.
 */
interface MapFrameProps {
  mode: MapMode
  bareHeight: number
  isLoading: boolean
  error: string | null
  canRetry: boolean
  enlargeButtonRef: Ref<HTMLButtonElement>
}

/**
 * The graph, the filters and the selection do not come in as props but through useMapState, so a
 * new render of KnowledgeMap with equal props stops here. A prop built anew on each render, such
 * as an inline object or callback, would defeat this.
 */
export const MapFrame = memo(function MapFrame(props: MapFrameProps) {
  const { mode, bareHeight, isLoading, error, canRetry, enlargeButtonRef } = props
  const { t } = useTranslation('map')
  // A function, called inside the event handlers rather than here. KnowledgeMap hands its
  // controller a new host object after each of its renders, so a host read during this render
  // could be outdated by the time of a click.
  const { host } = useMap()
  // Tells whether the map belongs to an output, even one that cites nothing: the set is then
  // empty, not null. Here it only makes the local frame taller.
  const isForOutput = useMapState((state) => state.inputs.citedRels !== null)
  const hasHint = useMapState((state) => isOutputEmpty(state.inputs))

  // The same body goes into each of the four frames below. While the hint shows, the drawing area
  // is hidden and inert but stays mounted. It keeps its place in the page layout, so MapSurface
  // can go on measuring its size, and the map is ready when the first citation arrives.
  const body = (
    <>
      {!isLocal(mode) && !hasHint && <MapToolbar className={cn(INSETS[mode], mode === 'modal' ? 'pb-3' : 'py-2.5')} />}
      {error !== null && (
        <div
          role="alert"
          className={cn('flex shrink-0 items-center gap-3 bg-warn-soft py-1.5 text-small text-warn-ink', INSETS[mode])}
        >
          <span className="min-w-0 flex-1">{error}</span>
          {canRetry && (
            <Button variant="outline" size="sm" onClick={() => host().retryLayout()}>
              {t('knowledgeMap.retry')}
            </Button>
          )}
        </div>
      )}
      <div className="relative isolate min-h-0 flex-1">
        <div
          inert={hasHint}
          tabIndex={-1}
          className={cn('absolute inset-0 overflow-clip outline-none', hasHint && 'invisible')}
        >
          <DrawingArea mode={mode} isLoading={isLoading} hasError={error !== null} />
        </div>
        {hasHint && <CitingHint />}
      </div>
    </>
  )

  // Going from a local map to the dialog changes the root element, so React mounts the body anew.
  // Anything that must outlive the switch belongs in the controller, which KnowledgeMap creates
  // once, and not in component state below this point.
  if (mode === 'modal') return <MapDialog>{body}</MapDialog>
  if (mode === 'full') {
    return (
      <div data-knowledge-map="embedded" className="flex size-full flex-col bg-paper">
        {body}
      </div>
    )
  }
  // The given height applies to the bordered box alone. The legend comes below it and adds to the
  // total: with a height of 300, the whole element is taller than 300 pixels.
  if (mode === 'bare') {
    return (
      <div data-knowledge-map="embedded">
        <div
          className="flex flex-col overflow-clip rounded-bar border border-line bg-paper"
          style={{ height: bareHeight }}
        >
          {body}
        </div>
        <MapLegend className="mt-2 px-1" />
      </div>
    )
  }
  // Just the local mode is left here. This is the one frame that attaches enlargeButtonRef; the
  // other three have no button for it.
  return (
    <section
      data-knowledge-map="embedded"
      aria-label={t('knowledgeMap.localGraph')}
      className={cn('flex w-full flex-col border-line border-b bg-paper', isForOutput ? 'h-130' : 'h-115')}
    >
      <header className="flex h-9 shrink-0 items-center justify-between border-line border-b pr-1.5 pl-4">
        <h2 className="font-semibold text-ink-2 text-small">{t('knowledgeMap.localGraph')}</h2>
        <IconButton ref={enlargeButtonRef} label={t('knowledgeMap.expand')} size="sm" onClick={() => host().expand()}>
          <Maximize2 className="size-3.5" />
        </IconButton>
      </header>
      {body}
    </section>
  )
})

/**
 * The scrim and the panel are siblings, so a click inside the panel does not bubble to the scrim
 * and close the map. Nesting the panel in the scrim would break this.
 */
function MapDialog({ children }: { children: ReactNode }) {
  const { t } = useTranslation('map')
  const { host, selection } = useMap()
  // Selects a boolean, not the region itself: going from one focused region to another leaves it
  // unchanged, and the breadcrumb reads its own title.
  const hasFocusedRegion = useMapState((state) => focusedRegionOf(state) !== null)
  const panel = useRef<HTMLDivElement>(null)
  // The key handling gets stepBack, while the scrim and the close button call the host's close
  // directly.
  useModalKeys(panel, selection.stepBack)
  return (
    <div data-knowledge-map="true" className="fixed inset-0 z-dialog grid place-items-center">
      <div aria-hidden="true" className="absolute inset-0 bg-(--map-scrim)" onClick={() => host().close()} />
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={t('knowledgeMap.title')}
        className="relative flex h-[min(720px,82vh)] w-[min(1200px,92vw)] flex-col overflow-clip rounded-dialog bg-paper shadow-dialog"
      >
        <header className="flex h-13 shrink-0 items-center justify-between gap-4 pr-3.5 pl-5">
          {hasFocusedRegion ? (
            <MapBreadcrumb />
          ) : (
            <h2 className="font-semibold text-title">{t('knowledgeMap.title')}</h2>
          )}
          <IconButton label={t('knowledgeMap.close')} size="sm" hintSide="left" onClick={() => host().close()}>
            <X />
          </IconButton>
        </header>
        {children}
      </div>
    </div>
  )
}

/**
 * Stacks the parts over the surface. They are siblings of MapSurface, not children, so a press on
 * a button or a card does not bubble to the listeners of the surface and start a drag. The strips
 * that only position things let the pointer through, and the breadcrumb chip turns its own events
 * on again.
 */
function DrawingArea({ mode, isLoading, hasError }: { mode: MapMode; isLoading: boolean; hasError: boolean }) {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  // Loading wins over computing: when both are true, the status line names the loading.
  const isBusy = useMapState((state) => state.inputs.isLayoutBusy)
  const isFitted = useMapState((state) => state.isFitted)
  // The chips and the details card need a fitted view that is not in the far tier. The selector
  // gives a boolean, so panning or zooming within these limits does not change its result.
  const isClose = useMapState((state) => state.isFitted && tierOf(state) !== 'far')
  // Looks at what is left after filtering, while hasNodes looks at the whole graph. With 40 nodes
  // and none visible, the message is about the filters and offers to clear them; with 0 nodes it
  // says that the wiki is empty, without a button. Neither appears before the view is fitted, or
  // next to an error.
  const isEmpty = useMapState((state) => state.scene.visible.size === 0)
  const hasNodes = useMapState((state) => state.inputs.graph.nodes.length > 0)
  // Needed in the full mode alone: the dialog shows the breadcrumb in its header.
  const hasBreadcrumbChip = useMapState((state) => mode === 'full' && focusedRegionOf(state) !== null)
  return (
    <>
      <MapSurface />
      {mode === 'bare' && <div className="map-fading-edges pointer-events-none absolute inset-0" />}
      <div className={cn('pointer-events-none absolute inset-x-0 top-3 flex flex-col items-start gap-2', INSETS[mode])}>
        {hasBreadcrumbChip && (
          <MapBreadcrumb
            isSmall
            className="pointer-events-auto max-w-full rounded-full bg-paper px-3 py-1 shadow-menu"
          />
        )}
        {(isLoading || isBusy) && (
          <p
            role="status"
            className="map-status flex items-center gap-1.5 rounded-badge bg-paper px-1 text-ink-3 text-tiny"
          >
            <Spinner className="size-3" />
            {t(isLoading ? 'knowledgeMap.loading' : 'knowledgeMap.computing')}
          </p>
        )}
      </div>
      {isFitted && isEmpty && !hasError && (
        <EmptyState className="absolute inset-0" title={t(`knowledgeMap.${hasNodes ? 'emptyFilter' : 'emptyWiki'}`)}>
          {hasNodes && (
            <Button variant="outline" size="sm" onClick={selection.showAllTypes}>
              {t('knowledgeMap.clearFilters')}
            </Button>
          )}
        </EmptyState>
      )}
      {!isLocal(mode) && (
        <div className={cn('pointer-events-none absolute right-16 bottom-3 left-0 flex', INSETS[mode])}>
          <div data-map-control className="rounded-control border border-line bg-paper px-2 py-1">
            <MapLegend />
          </div>
        </div>
      )}
      {isClose && <IndicatorChips />}
      <MapControls mode={mode} />
      {isClose && <DetailsCard />}
    </>
  )
}

/**
 * Takes the place of the drawing while the output cites nothing. Its button calls browse on the
 * host, which KnowledgeMap builds from the output's onBrowse.
 */
function CitingHint() {
  const { t } = useTranslation('map')
  const { host } = useMap()
  return (
    <EmptyState
      className="absolute inset-0"
      title={t('knowledgeMap.outputEmpty')}
      description={t('knowledgeMap.outputEmptyHint')}
    >
      <Button variant="outline" size="sm" onMouseDown={keepFocus} onClick={() => host().browse()}>
        {t('knowledgeMap.browseWiki')}
      </Button>
    </EmptyState>
  )
}
