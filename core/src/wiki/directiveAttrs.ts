// The attributes of a ":::" container: {name=value other="two words"}.

const ATTRIBUTE = /([a-z][\w-]*)[ \t]*=[ \t]*(?:"([^"]*)"|'([^']*)'|([^\s"'{}]+))/gi

/** Of two attributes with the same name the later one counts. */
export function parseDirectiveAttrs(text: string): Record<string, string> {
  const pairs = [...text.matchAll(ATTRIBUTE)].map(([, name, double, single, bare]) => [
    name,
    double ?? single ?? bare ?? '',
  ])
  return Object.fromEntries(pairs)
}

/** Leaves out what is empty; without any attribute there are no braces either. */
export function formatDirectiveAttrs(attrs: Readonly<Record<string, string>>): string {
  const pairs = Object.entries(attrs)
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}=${/[\s"'{}]/.test(value) ? `"${value.replaceAll('"', '')}"` : value}`)
  return pairs.length > 0 ? `{${pairs.join(' ')}}` : ''
}
