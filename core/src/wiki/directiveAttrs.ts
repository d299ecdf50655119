// The attributes of a ":::" container: {name=value other="two words"}.

const QUOTED = String.raw`"[^"\n]*"|'[^'\n]*'`
const LONE_QUOTE = String.raw`"(?![^"\n]*")|'(?![^'\n]*')`
/** The pattern of the braces with all that is in them. A "}" between quotes does not end them. */
export const DIRECTIVE_ATTRS = String.raw`\{(?:[^}"'\n]|${QUOTED}|${LONE_QUOTE})*\}`

/** A name is short: one of any length would be looked for anew at each of its letters. */
const ATTRIBUTE = /([a-z][\w-]{0,50})[ \t]{0,50}=[ \t]*(?:"([^"]*)"|'([^']*)'|([^\s"'{}]+))/gi

/** Returns the values by name. If a name occurs twice, the later value counts. */
export function parseDirectiveAttrs(text: string): Record<string, string> {
  const pairs = [...text.matchAll(ATTRIBUTE)].map(([, name, double, single, bare]) => [
    name,
    double ?? single ?? bare ?? '',
  ])
  return Object.fromEntries(pairs)
}

/** Returns the attributes in braces, without empty ones. If none is left, returns an empty text. */
export function formatDirectiveAttrs(attrs: Readonly<Record<string, string>>): string {
  const pairs = Object.entries(attrs)
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}=${directiveValue(value)}`)
  return pairs.length > 0 ? `{${pairs.join(' ')}}` : ''
}

/** Returns the value as it can stand in braces. Characters that no quotes can hold are percent-encoded, as in links. */
export function directiveValue(value: string): string {
  if (!/[\s"'{}]/.test(value)) return value
  if (!/["\r\n]/.test(value)) return `"${value}"`
  return /['\r\n]/.test(value) ? `"${value.replace(/[%"\r\n]/g, encodeURIComponent)}"` : `'${value}'`
}
