// Finds the texts and pictures of a page and the boxes in which they are drawn.

const PICTURES = 'img, svg, video, audio, math, hr'

/** A run of text, or a picture. */
export interface Piece {
  node: Text | Element
  /** The number of characters in the section before this piece. */
  before: number
}

/** Returns the visible pieces in reading order. `before` is the number of characters before the first element. */
export function collectPieces(elements: readonly Element[], before: number): Piece[] {
  const pieces: Piece[] = []
  for (const element of elements) {
    const walker = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
    for (let node: Node | null = element; node; node = walker.nextNode()) {
      const isPiece = isText(node) ? /\S/.test(node.data) : (node as Element).matches(PICTURES)
      if (isPiece && boxOf(node)) pieces.push({ node: node as Piece['node'], before })
      if (isText(node)) before += node.length
    }
  }
  return pieces
}

/** Returns the first box of a node, or of a text from the character `from` on. In columns, a node has several boxes. */
export function boxOf(node: Node, from = 0): DOMRect | undefined {
  return boxesOf(node, from)[0]
}

export function lastBoxOf(node: Node): DOMRect | undefined {
  const boxes = boxesOf(node)
  return boxes[boxes.length - 1]
}

function boxesOf(node: Node, from = 0): ArrayLike<DOMRect> {
  if (!isText(node)) return node.nodeType === Node.ELEMENT_NODE ? (node as Element).getClientRects() : []
  const range = node.ownerDocument.createRange()
  range.setStart(node, from)
  range.setEnd(node, node.length)
  return range.getClientRects()
}

/**
 * Returns the range with both its ends inside texts, as a CFI needs them. The browser often ends a selection between two
 * elements, such as after a line.
 */
export function endingInTexts(range: Range): Range {
  const { commonAncestorContainer: around, startContainer, endContainer } = range
  if (isText(startContainer) && isText(endContainer)) return range
  const walker = (around.ownerDocument as Document).createTreeWalker(around, NodeFilter.SHOW_TEXT, (text) =>
    range.intersectsNode(text) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_REJECT,
  )
  const first = walker.nextNode() as Text | null
  if (!first) return range
  let last = first
  for (let text = walker.nextNode(); text; text = walker.nextNode()) last = text as Text
  const ending = range.cloneRange()
  if (!isText(startContainer)) ending.setStart(first, 0)
  if (!isText(endContainer)) ending.setEnd(last, last.length)
  return ending
}

export function isText(node: Node): node is Text {
  return node.nodeType === Node.TEXT_NODE
}

/**
 * Returns the first number from `low` on that passes the test, else `high`. Every number after one that passes must
 * pass, too.
 */
export function firstThat(low: number, high: number, passes: (number: number) => boolean): number {
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (passes(middle)) high = middle
    else low = middle + 1
  }
  return low
}
