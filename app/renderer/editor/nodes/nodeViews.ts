// The nodes of a page that are drawn by a view of their own instead of plain markup.

import { type AnyExtension, Node, type NodeViewRenderer } from '@tiptap/core'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { WIKI_EDITOR_EXTENSIONS } from '../../wiki/format/extensions.ts'
import { interactiveModuleNodeView } from '../modules/InteractiveModuleView.tsx'
import { ImageView } from './ImageView.tsx'
import { MathView } from './MathView.tsx'
import { WikiContainerView } from './WikiContainerView.ts'
import { WikiLinkView } from './WikiLinkView.ts'

/**
 * The keys must equal the extensions' names, by which the list below looks them up. A key that
 * matches none has no effect.
 */
export const WIKI_NODE_VIEWS: Readonly<Record<string, NodeViewRenderer>> = {
  mathInline: ReactNodeViewRenderer(MathView),
  mathBlock: ReactNodeViewRenderer(MathView),
  wikiContainer: WikiContainerView,
  wikiLink: WikiLinkView,
  image: ReactNodeViewRenderer(ImageView),
  interactiveModule: interactiveModuleNodeView,
}

export const WIKI_EDITOR_VIEW_EXTENSIONS: readonly AnyExtension[] = WIKI_EDITOR_EXTENSIONS.map((extension) => {
  const view = WIKI_NODE_VIEWS[extension.name]
  // `extend` returns a new extension, so the shared list keeps its nodes without views. Only a
  // Node can have a node view; marks and other extensions pass through unchanged, in their old
  // order.
  return view && extension instanceof Node ? extension.extend({ addNodeView: () => view }) : extension
})
