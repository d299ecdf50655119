// A picture in the editor.

import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { useWikiNodeContext } from './nodeContext.ts'
import { WikiImage } from './WikiImage.tsx'

/**
 * Passes the node's picture to `WikiImage` with the page's path, where relative sources start. The
 * wrapper is the drag handle, so the image's own dragging is off.
 */
export function ImageView({ node }: ReactNodeViewProps) {
  const rel = useWikiNodeContext((context) => context.rel)
  return (
    <NodeViewWrapper as="span" data-drag-handle>
      <WikiImage src={node.attrs.src} alt={node.attrs.alt ?? undefined} pageRel={rel} draggable={false} />
    </NodeViewWrapper>
  )
}
