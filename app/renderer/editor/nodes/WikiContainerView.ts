// A ":::" container in the editor. Its blocks stand in plain elements, so that typing in them draws no component.

import { parseDirectiveAttrs } from '@quillmere/core/wiki/directiveAttrs.ts'
import type { NodeViewRenderer } from '@tiptap/core'
import { ReactRenderer } from '@tiptap/react'
import { parseExcerptSource } from '../cite/excerptContainer.ts'
import { WIKI_CONTAINER_CLASSES, wikiGridClass } from './containerClasses.ts'
import { ExcerptSourceLine } from './ExcerptSourceLine.tsx'

export const WikiContainerView: NodeViewRenderer = ({ node, editor }) => {
  const { name, attrsRaw } = node.attrs
  const dom = document.createElement('div')
  dom.dataset.wikiBlock = name
  dom.className =
    name === 'grid' ? wikiGridClass(parseDirectiveAttrs(attrsRaw).cols) : (WIKI_CONTAINER_CLASSES[name] ?? '')
  const source = name === 'excerpt' ? parseExcerptSource(attrsRaw) : null
  if (!source) return { dom, contentDOM: dom }

  const contentDOM = document.createElement('div')
  contentDOM.className = 'page-container mb-0'
  const line = new ReactRenderer(ExcerptSourceLine, { editor, props: { source }, className: 'mt-1 min-h-4.5' })
  line.element.contentEditable = 'false'
  dom.append(contentDOM, line.element)
  return {
    dom,
    contentDOM,
    // The attribute that changes is the class with which a new citation flashes.
    ignoreMutation: ({ type, target }) =>
      (type === 'attributes' && target === dom) || (type !== 'selection' && line.element.contains(target)),
    destroy: () => line.destroy(),
  }
}
