// Tells a list that has changed from a new list of the very same items, for which nothing needs to be drawn or stored.

export function isSameList<Item>(one: readonly Item[], other: readonly Item[]): boolean {
  return one.length === other.length && one.every((item, place) => item === other[place])
}
