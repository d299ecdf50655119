// The knowledge map: the wiki as regions, glyphs and lines. It fills a host's container or covers the window.

import { createPortal } from 'react-dom'
import type { KnowledgeMapProps } from './knowledgeMapProps.ts'

export function KnowledgeMap({ embedded = false, container }: KnowledgeMapProps) {
  const parent = embedded ? container : document.body
  return parent ? createPortal(<div data-knowledge-map={embedded ? 'embedded' : 'true'} />, parent) : null
}
