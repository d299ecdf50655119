// The attributes of a ":::" container: {name=value other="two words"}.

const QUOTED = String.raw`"[^"\n]*"|'[^'\n]*'`
const LONE_QUOTE = String.raw`"(?![^"\n]*")|'(?![^'\n]*')`
/** The pattern of the braces with all that is in them. A "}" between quotes does not end them. */
export const DIRECTIVE_ATTRS = String.raw`\{(?:[^}"'\n]|${QUOTED}|${LONE_QUOTE})*\}`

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
    .map(([name, value]) => `${name}=${directiveValue(value)}`)
  return pairs.length > 0 ? `{${pairs.join(' ')}}` : ''
}

/** What no quotes can hold is percent-encoded, as in links. */
export function directiveValue(value: string): string {
  if (!/[\s"'{}]/.test(value)) return value
  if (!/["\r\n]/.test(value)) return `"${value}"`
  return /['\r\n]/.test(value) ? `"${value.replace(/[%"\r\n]/g, encodeURIComponent)}"` : `'${value}'`
}
