// The styles by which the interface shows the kind of a page, and that a page has changes to review.

import { i18n } from '../../i18n/index.ts'
import type { IndexedPageType, WikiPageType } from '../wikiIndex.ts'

export interface PageTypeStyle {
  /** The label is looked up at each use, so that it follows the language. */
  readonly label: string
  /** The classes for colour and shape, without a size. */
  readonly dot: string
  /** The classes for the colour of the text and the tint behind it. */
  readonly tile: string
}

export const PAGE_TYPE_STYLES: Readonly<Record<IndexedPageType, PageTypeStyle>> = {
  question: styleOf('question', 'rounded-full bg-warn', 'bg-warn/12 text-warn'),
  excerpt: styleOf('excerpt', 'rounded-full bg-type-epub', 'bg-type-epub/12 text-type-epub'),
  concept: styleOf('concept', 'rounded-full bg-type-article', 'bg-type-article/12 text-type-article'),
  entity: styleOf('entity', 'rounded-full bg-type-video', 'bg-type-video/12 text-type-video'),
  output: styleOf('output', 'rounded-[2px] bg-primary', 'bg-primary/10 text-primary'),
}

const SMALL_DOT = 'inline-block size-[7px] shrink-0'

export const REVIEW_DOT_CLASSES = { dirty: `${SMALL_DOT} rounded-full bg-review` } as const

/** Returns the style of a kind. An older source page is shown as the summary that it will become. */
export function pageTypeStyle(type: WikiPageType): PageTypeStyle {
  return PAGE_TYPE_STYLES[type === 'source' ? 'output' : type]
}

/** Returns all that an empty span needs to be the small dot of this kind. */
export function pageTypeDotClass(type: WikiPageType): string {
  return `${SMALL_DOT} ${pageTypeStyle(type).dot}`
}

function styleOf(type: IndexedPageType, dot: string, tile: string): PageTypeStyle {
  return {
    get label() {
      return i18n.t(`page:types.${type}`)
    },
    dot,
    tile,
  }
}
