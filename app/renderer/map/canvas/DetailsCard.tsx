// The card beside a selected node, with its type, its topic or source, and its actions.

import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { nodesById, type RelationMap, type RelationMapNode } from '../../wiki/relationMap.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { readFile } from '../../wiki/wikiService.ts'
import { questionMembership } from '../grouping.ts'
import { mapTypeLabelKey } from '../mapCategories.ts'
import { satelliteParents } from '../satellites.ts'
import { DETAILS_WIDTH, detailsCardPlace } from './model/detailsPlace.ts'
import { focusedRegionOf } from './model/mapState.ts'
import { useMap, useMapState } from './useMap.ts'

/**
 * The card shows only while the selected node is also the one whose details were asked for, and
 * the scene still shows it. If one of these fails, the selector gives undefined and nothing is
 * drawn.
 */
export function DetailsCard() {
  const node = useMapState(({ inputs, scene, selectedId: id, detailsId }) =>
    id !== null && id === detailsId && scene.visible.has(id) ? nodesById(inputs.graph).get(id) : undefined,
  )
  if (!node) return null
  // The key gives each node a card of its own, so the measured height and the scroll position of
  // the previous node are not carried over.
  return (
    <FloatingCard key={node.id} id={node.id}>
      <Details node={node} />
    </FloatingCard>
  )
}

/** Follows its node in every frame of a pan without rendering its content again. */
function FloatingCard({ id, children }: { id: string; children: ReactNode }) {
  const { t } = useTranslation('map')
  const scene = useMapState((state) => state.scene)
  // A pan changes `view` and renders this component again. `children` is still the same element
  // that `DetailsCard` made, so React skips the content.
  const view = useMapState((state) => state.view)
  const size = useMapState((state) => state.size)
  const card = useRef<HTMLElement>(null)
  // Zero only until the first measurement, which the layout effect makes before the browser
  // paints.
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const element = card.current
    if (!element) return
    // The height can change while the card is open, for example when the quote arrives and
    // replaces the summary. The new height then gives a new place.
    const observer = new ResizeObserver(() => setHeight(element.offsetHeight))
    observer.observe(element)
    // The observer reports only after this effect, so the first height is read here, and the card
    // is not painted at a place worked out for height 0.
    setHeight(element.offsetHeight)
    return () => observer.disconnect()
  }, [])

  const { x, y } = detailsCardPlace(scene, id, view, size, height)
  return (
    <section
      ref={card}
      aria-label={t('knowledgeMap.nodeDetails')}
      className="map-details absolute max-h-[calc(100%-16px)] overflow-y-auto rounded-bar bg-paper p-3 shadow-menu"
      style={{ left: Math.round(x), top: Math.round(y), width: DETAILS_WIDTH }}
    >
      {children}
    </section>
  )
}

function Details({ node }: { node: RelationMapNode }) {
  const { t } = useTranslation('map')
  const { selection, host } = useMap()
  const { root, graph, centerId, citedRels, citedBlocks } = useMapState((state) => state.inputs)
  // For a topic that already has the focus, the relations button zooms to its region instead of
  // asking for its relations again.
  const isFocusedTopic = useMapState((state) => focusedRegionOf(state) === node.id)
  // Undefined when the map has no record of citations, for the centre itself, and for a node
  // without a page. The citation label and the cite button both depend on it.
  const citable = citedRels && node.id !== centerId ? node.page : undefined
  // Narrower than `citable`: the page must already be cited. Only then is there a quote to look
  // for.
  const cited = citable && citedRels?.has(citable.rel) ? citable : undefined
  // The hook is called for every node, as React requires, and reads nothing when `cited` or its
  // block is undefined. Of several cited blocks only the first is quoted.
  const quote = useCitedBlockText(root, cited, cited && citedBlocks?.get(cited.rel)?.[0])
  const parentTitle = mapParentTitle(graph, node)
  const button = { size: 'sm', variant: 'outline', className: 'grow px-2' } as const
  return (
    <>
      <p className="flex gap-3 text-ink-3 text-tiny">
        <span title={parentTitle} className="min-w-0 flex-1 truncate">
          {t(mapTypeLabelKey(node.type))}
          {parentTitle !== undefined && ' · '}
          <span className="font-serif">{parentTitle}</span>
        </span>
        {citable && <span className="shrink-0">{t(cited ? 'knowledgeMap.cited' : 'knowledgeMap.notCited')}</span>}
      </p>
      <h3 className="wrap-anywhere mt-0.5 font-semibold font-serif text-title">{node.title}</h3>
      {quote ? (
        <blockquote
          aria-label={t('knowledgeMap.citedQuote')}
          className="wrap-anywhere mt-1.5 line-clamp-2 border-line-2 border-l-2 pl-2 font-serif text-ink-2 text-small"
        >
          {quote}
        </blockquote>
      ) : (
        node.summary && (
          <p className="wrap-anywhere mt-1 line-clamp-2 font-serif text-ink-2 text-small">{node.summary}</p>
        )
      )}
      {!node.available && <p className="mt-1.5 text-small text-warn">{t('knowledgeMap.bookUnavailable')}</p>}
      <div className="mt-2.5 flex flex-wrap gap-1.5">
        <Button {...button} disabled={!node.available} onClick={() => selection.open(node.id)}>
          {t('knowledgeMap.open')}
        </Button>
        <Button
          {...button}
          onClick={() => (isFocusedTopic ? selection.zoomToRegion(node.id) : selection.viewRelations(node.id))}
        >
          {t('knowledgeMap.viewRelations')}
        </Button>
        {citable && (
          <Button {...button} onMouseDown={keepFocus} onClick={() => host().cite(citable)}>
            {t('knowledgeMap.cite')}
          </Button>
        )}
      </div>
    </>
  )
}

/** Returns the title of a summary's topic, or of an excerpt's source. */
function mapParentTitle(graph: RelationMap, { id, type }: RelationMapNode): string | undefined {
  // A summary can belong to several topics, and the first one is named. A node with no parent in
  // either table gets undefined, and the card then leaves out the dot and the title.
  const parent = type === 'output' ? questionMembership(graph).get(id)?.[0] : satelliteParents(graph).get(id)
  return parent && nodesById(graph).get(parent)?.title
}

/**
 * Returns null while the text is being read, after a failed read, and when there is nothing to
 * read.
 */
function useCitedBlockText(root: string, page: WikiPageEntry | undefined, blockId: string | undefined): string | null {
  const rel = page?.rel
  // Names everything that the text depends on. The modification time is part of it, so a page that
  // changed on disk is read again: `["/w","a.md","b1",5]` and `["/w","a.md","b1",6]` are different
  // keys.
  const key = JSON.stringify([root, rel, blockId, page?.mtimeMs])
  const [found, setFound] = useState<{ key: string; text: string | null } | null>(null)
  useEffect(() => {
    if (rel === undefined || blockId === undefined) return
    let isWanted = true
    // The file and the block parser load side by side, and the parser is fetched only once a quote
    // is needed.
    Promise.all([readFile(root, rel), import('../../wiki/format/blockIds.ts')])
      .then(([text, { blockTextOf }]) => isWanted && setFound({ key, text: blockTextOf(text, blockId) }))
      // The card then shows the page's summary instead.
      .catch(() => {})
    // A slow read for an earlier block must not replace the text of a later one, so its result is
    // dropped after the key changes or the card closes.
    return () => {
      isWanted = false
    }
  }, [root, rel, blockId, key])
  // In the first render after a change, `found` still holds the earlier text. Comparing the keys
  // hides it at once, without waiting for an effect to clear it.
  return found?.key === key ? found.text : null
}
