// Resolves the address of a markdown link or picture, relative to the page that contains it.

export type ResolvedHref = { kind: 'local'; rel: string } | { kind: 'external' } | { kind: 'invalid' }

/** An address that begins with "/" starts at the wiki folder; one that leaves the folder is invalid. */
export function resolveLocalHref(href: string, pageRel: string): ResolvedHref {
  const address = href.trim()
  if (address === '') return { kind: 'invalid' }
  if (/^(?:[a-z][a-z0-9+.-]*:|\/\/)/i.test(address)) return { kind: 'external' }

  const segments = address.startsWith('/') ? [] : pageRel.split('/').slice(0, -1)
  for (const segment of address.split('/')) {
    if (segment === '' || segment === '.') continue
    if (segment !== '..') segments.push(segment)
    else if (segments.pop() === undefined) return { kind: 'invalid' }
  }
  return segments.length > 0 ? { kind: 'local', rel: segments.join('/') } : { kind: 'invalid' }
}
