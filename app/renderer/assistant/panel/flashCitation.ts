// Highlights the passage that the assistant changed on a page that is being opened, found by its first words.

import { flashCitedNode } from '../../widgets/flashCitedNode.ts'

const NEEDLE_LENGTH = 24
const FIRST_SEARCH_MS = 400
const NEXT_SEARCH_MS = 300
const SEARCHES = 15
const PASSAGES = 'p, li, h1, h2, h3, h4, h5, h6, td, tr, blockquote'
/** A page under review also shows the deleted words, which are not part of the text. */
const STRUCK_OUT = '.review-del, .review-del-block'

export function flashCitation(text: string): void {
  const needle = needleOf(text)
  if (!needle) return
  let searches = 0
  function search(): void {
    const passage = findPassage(needle)
    if (passage) {
      passage.scrollIntoView({ block: 'center', behavior: 'smooth' })
      flashCitedNode(passage)
    } else if (++searches < SEARCHES) setTimeout(search, NEXT_SEARCH_MS)
  }
  setTimeout(search, FIRST_SEARCH_MS)
}

/** Returns the first words of the markdown as the page shows them, without marks. */
export function needleOf(markdown: string): string {
  const [line = ''] = markdown.trim().split('\n')
  const words = line.replace(/^(?:#{1,6}|[-*+>]|\d+\.)\s+/, '').replace(/[*_`[\]|]/g, '')
  return words.replace(/\s+/g, ' ').trim().slice(0, NEEDLE_LENGTH)
}

/**
 * Finds the shortest match: a list item, not the item around it. White space does not count, since there is none between
 * the cells of a table's row. Hidden pages of background tabs are left out.
 */
function findPassage(needle: string): Element | undefined {
  const lengthOf = (element: Element) => element.textContent.length
  return [...document.querySelectorAll(PASSAGES)]
    .filter(
      (element) =>
        unspaced(standingText(element)).includes(unspaced(needle)) && !element.closest('[data-assistant-panel]'),
    )
    .filter((element) => element.checkVisibility({ visibilityProperty: true }))
    .sort((a, b) => lengthOf(a) - lengthOf(b))[0]
}

function standingText(element: Element): string {
  if (element.closest(STRUCK_OUT)) return ''
  if (!element.querySelector(STRUCK_OUT)) return element.textContent
  const copy = element.cloneNode(true) as Element
  for (const struck of copy.querySelectorAll(STRUCK_OUT)) struck.remove()
  return copy.textContent
}

function unspaced(text: string): string {
  return text.replace(/\s+/g, '')
}
