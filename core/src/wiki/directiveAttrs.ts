// The attributes of a ":::" container: {name=value other="two words"}.

const ATTRIBUTE = /([a-z][\w-]*)[ \t]*=[ \t]*(?:"([^"]*)"|'([^']*)'|([^\s"'{}]+))/gi

/** If a name occurs twice, the later value counts. */
export function parseDirectiveAttrs(text: string): Record<string, string> {
  const pairs = [...text.matchAll(ATTRIBUTE)].map(([, name, double, single, bare]) => [
    name,
    double ?? single ?? bare ?? '',
  ])
  return Object.fromEntries(pairs)
}

/** Leaves out empty attributes. Returns an empty text, without braces, if none is left. */
export function formatDirectiveAttrs(attrs: Readonly<Record<string, string>>): string {
  const pairs = Object.entries(attrs)
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}=${/[\s"'{}]/.test(value) ? `"${value.replaceAll('"', '')}"` : value}`)
  return pairs.length > 0 ? `{${pairs.join(' ')}}` : ''
}
