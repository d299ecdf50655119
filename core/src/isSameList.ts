// Tells a list that has changed from a new list of the very same items: for such a list nothing is drawn or stored
// again.

export function isSameList<Item>(one: readonly Item[], other: readonly Item[]): boolean {
  return one.length === other.length && one.every((item, place) => item === other[place])
}
