// Counts what two versions of a text or a list have in common at their ends, which typing in the middle leaves alone.

export interface SharedEnds {
  start: number
  end: number
}

/** An item that is equal at both ends counts only once, for the start. */
export function sharedEnds<Item>(
  a: ArrayLike<Item>,
  b: ArrayLike<Item>,
  isSame = (one: Item | undefined, other: Item | undefined) => one === other,
): SharedEnds {
  const shorter = Math.min(a.length, b.length)
  let start = 0
  while (start < shorter && isSame(a[start], b[start])) start++
  let end = 0
  while (end < shorter - start && isSame(a[a.length - 1 - end], b[b.length - 1 - end])) end++
  return { start, end }
}
