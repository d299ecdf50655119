// The list of contents, from either of the two files in which an EPUB may keep it. Entries are nested as their elements
// are: the ids that books give them are not always unique.

import type { TocEntry } from '../../book.ts'

/** Deeper entries are left out. */
const LEVELS = 3

interface RawEntry {
  label: string | null | undefined
  href: string | null | undefined
  nested: Element[]
}

/** `linkTo` turns a link of this file into one that a reader understands. */
export function parseContents(document: Document, linkTo: (href: string) => string): TocEntry[] {
  const list = [...document.querySelectorAll('nav')].find(isContentsList)
  if (list) return normalizeToc(listItems(list), readListItem, linkTo)
  const [map] = document.getElementsByTagNameNS('*', 'navMap')
  return map ? normalizeToc(children(map, 'navPoint'), readNavPoint, linkTo) : []
}

function normalizeToc(
  elements: readonly Element[],
  read: (element: Element) => RawEntry,
  linkTo: (href: string) => string,
  level = 1,
): TocEntry[] {
  if (level > LEVELS) return []
  return elements.map((element, index) => {
    const { label, href, nested } = read(element)
    return {
      id: element.id || `toc-${index}`,
      label: label?.replace(/\s+/g, ' ').trim() || `Chapter ${index + 1}`,
      href: href ? linkTo(href) : '',
      subitems: normalizeToc(nested, read, linkTo, level + 1),
    }
  })
}

function readListItem(item: Element): RawEntry {
  const [heading] = children(item, 'a', 'span')
  return { label: heading?.textContent, href: heading?.getAttribute('href'), nested: listItems(item) }
}

function readNavPoint(point: Element): RawEntry {
  const [label] = children(point, 'navLabel')
  const [content] = children(point, 'content')
  return { label: label?.textContent, href: content?.getAttribute('src'), nested: children(point, 'navPoint') }
}

const listItems = (parent: Element) => children(parent, 'ol').flatMap((list) => children(list, 'li'))

const children = (parent: Element, ...names: string[]) =>
  [...parent.children].filter(({ localName }) => names.includes(localName))

/** The same file may also list pages and landmarks. */
function isContentsList(nav: Element): boolean {
  const type = nav.getAttributeNS('http://www.idpf.org/2007/ops', 'type') ?? nav.getAttribute('epub:type')
  return type?.split(/\s+/).includes('toc') ?? false
}
