// One page or source on the map: a button with its glyph, its rings and its label. The surface handles its events.

import { memo } from 'react'
import { i18n } from '../../../i18n/index.ts'
import type { RelationMapNode } from '../../../wiki/relationMap.ts'
import { mapNodeTier } from '../../mapBoxes.ts'
import { mapTypeLabelKey } from '../../mapCategories.ts'
import { GLYPH_LIFT } from '../model/scene.ts'
import { MAP_GLYPH_RADII, MAP_GREYS, nodePaint } from './glyphs.ts'
import { MapGlyph } from './MapGlyph.tsx'
import type { NodeLook } from './picture.ts'

/**
 * Holds one language for each node, and a switch replaces the entry. The key is the node object
 * itself, so a title changed in place would keep its old name, while a new object gets a new one.
 * Weak keys let entries go with their nodes.
 */
const namesByNode = new WeakMap<RelationMapNode, { language: string; name: string; tooltip: string }>()

/** Gets the language as a prop: hundreds of nodes with a subscription of their own would slow every pan. */
export const MapNode = memo(function MapNode(props: NodeLook & { language: string }) {
  const { node, x, y, satellite, focused, previewed, cited, lit, opacity, label, labelSide, language } = props
  const { id, type, available } = node
  const { name, tooltip } = namesOf(node, language)
  const radius = MAP_GLYPH_RADII[type]
  // The focus ring takes precedence over the preview ring; for a book they have radii of 12.5 and
  // 12. Being a satellite decides `data-size` before the type does.
  return (
    <button
      type="button"
      className="map-node"
      aria-label={name}
      aria-current={focused || undefined}
      title={tooltip}
      data-node-id={id}
      data-type={type}
      data-size={satellite ? 'satellite' : mapNodeTier(type) === 3 ? 'small' : 'box'}
      style={{ left: x, top: y - GLYPH_LIFT, opacity }}
    >
      <svg aria-hidden="true">
        {focused && <circle r={radius + 4.5} fill="none" stroke={MAP_GREYS[900]} />}
        {previewed && !focused && <circle r={radius + 4} fill="none" stroke={MAP_GREYS[400]} />}
        <MapGlyph type={type} paint={nodePaint(type, available, cited, lit)} />
      </svg>
      {label && <span data-side={labelSide}>{label}</span>}
    </button>
  )
})

/**
 * Runs for each render of a node, so a known name returns before any translation.
 */
function namesOf(node: RelationMapNode, language: string) {
  const known = namesByNode.get(node)
  if (known?.language === language) return known
  const t = i18n.getFixedT(language, 'map')
  const values = { type: t(mapTypeLabelKey(node.type)), title: node.title }
  const label = t('node.label', values)
  // The tooltip leaves out what is missing: an unavailable node without a summary gets two lines,
  // its label and the note that the book is gone.
  const names = {
    language,
    name: node.available ? label : t('node.labelUnavailable', values),
    tooltip: [label, node.summary, !node.available && t('node.bookGone')].filter(Boolean).join('\n'),
  }
  namesByNode.set(node, names)
  return names
}
