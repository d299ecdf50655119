// The knowledge map of the whole wiki, which the home can show instead of a layout.

import { useState } from 'react'
import { KnowledgeMap } from '../../map/canvas/KnowledgeMap.tsx'
import { useRelationMap } from '../../map/useRelationMap.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'

interface HomeMapProps {
  root: string
  index: WikiIndex
  onOpenPage(rel: string): void
  onOpenBook(bookId: string): void
}

export function HomeMap({ index, ...host }: HomeMapProps) {
  const map = useRelationMap(index)
  const [panel, setPanel] = useState<HTMLElement | null>(null)
  return (
    <div ref={setPanel} className="relative min-h-0 flex-1 overflow-hidden border-line border-t">
      <KnowledgeMap {...map} {...host} embedded container={panel} />
    </div>
  )
}
