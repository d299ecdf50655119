// Chooses how a wiki link is drawn: as a link, or as the chip of one of the three kinds of citation.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { feedItemIdOfLink } from '@quillmere/core/wiki/wikiLinks.ts'
import type { NodeViewRenderer } from '@tiptap/core'
import type { Attrs } from '@tiptap/pm/model'
import { type ReactNodeViewProps, ReactNodeViewRenderer } from '@tiptap/react'
import type { ComponentType } from 'react'
import { BlockCitationView } from './BlockCitationView.tsx'
import { BookCitationView } from './BookCitationView.tsx'
import { FeedCitationView } from './FeedCitationView.tsx'
import { PageLinkView } from './PageLinkView.ts'

const READINGS = {
  block: chipView(BlockCitationView),
  book: chipView(BookCitationView),
  feed: chipView(FeedCitationView),
  page: PageLinkView,
}

export const WikiLinkView: NodeViewRenderer = (props) => READINGS[readingOf(props.node.attrs)](props)

function readingOf({ blockId, alias, target }: Attrs): keyof typeof READINGS {
  if (blockId) return 'block'
  if (!alias && bookIdOfTarget(target)) return 'book'
  return !alias && feedItemIdOfLink(target) ? 'feed' : 'page'
}

function chipView(component: ComponentType<ReactNodeViewProps>): NodeViewRenderer {
  // The editor reuses a view for whichever link now stands in its place, and that one may have to be drawn otherwise.
  return ReactNodeViewRenderer(component, { update: ({ oldNode, newNode }) => oldNode.eq(newNode) })
}
