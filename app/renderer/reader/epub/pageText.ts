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
