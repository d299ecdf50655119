// Gives one reference to a page the page's new name, in the form in which the reference was written.

import { directiveValue } from '@quillmere/core/wiki/directiveAttrs.ts'
import { percentDecoded } from '@quillmere/core/wiki/wikiLinks.ts'
import { linkableName } from '../links.ts'
import { titleOfRel } from '../paths.ts'

/** Returns whether a name, a path or the text of a wiki link means the page that is being renamed. */
export type LinkTest = (name: string) => boolean

const MARKDOWN_SUFFIX = /\.md$/i
const EXCERPT_SOURCE = /(?<=^|[\s{])src=(?:"([^"]*)"|'([^']*)'|([^\s}]*))/

/**
 * Returns the target with the new name. A path stays a path and a name a name; ".md" and the blanks around the target
 * stay too.
 */
export function rewriteLinkTarget(target: string, newRel: string): string {
  return replaceTrimmed(target, (old) => {
    const name = old.includes('/') ? newRel.replace(MARKDOWN_SUFFIX, '') : titleOfRel(newRel)
    return MARKDOWN_SUFFIX.test(old) ? `${name}.md` : name
  })
}

/**
 * Returns the text of a wiki link with the new name, and keeps anchor and alias. Only with `matches` can a "#" in the
 * old title be told from the start of an anchor.
 */
export function rewriteLinkInner(inner: string, newRel: string, matches: LinkTest = () => true): string {
  const ends = [...inner.matchAll(/#|\\?\||$/g)]
  const end = ends.find(({ 0: mark, index }) => mark !== '#' || matches(inner.slice(0, index)))?.index ?? inner.length
  return rewriteLinkTarget(inner.slice(0, end), newRel) + inner.slice(end)
}

/** Returns the whole link, brackets included. */
export function rewriteWikiLink(inner: string, newRel: string, matches: LinkTest): string {
  return `[[${rewriteLinkInner(inner, linkableName(newRel), matches)}]]`
}

/** Returns the new destination of a markdown link, or null when it is to stay. */
export function rewriteMarkdownHref(href: string, matches: LinkTest, newRel: string, oldRel: string): string | null {
  const isBracketed = href.startsWith('<') && href.endsWith('>')
  const address = isBracketed ? href.slice(1, -1) : href
  if (/^\s*(?:$|[#/]|[a-z][a-z\d+.-]*:)/i.test(address)) return null
  const [, folder = '', name, rest] = /^([^#]*\/)?([^#/]*)(\.md\s*(?:#.*)?)$/is.exec(address) ?? []
  if (name === undefined || !matches(percentDecoded(`${folder}${name}.md`.trim()))) return null

  const wasEncoded = percentDecoded(name) !== name
  const title = titleOfRel(newRel)
  // A "#" would begin the fragment; a blank or a parenthesis would end an address that has no angle brackets.
  const newName =
    wasEncoded && /^[\0-\x7f]*$/.test(name)
      ? percentEncoded(encodeURIComponent(title), /[()]/g)
      : percentEncoded(title, isBracketed && !wasEncoded ? /[%#]/g : /[%# ()]/g)
  const rewritten = rewriteHrefFolder(folder, oldRel, newRel) + newName + rest
  return isBracketed ? `<${rewritten}>` : rewritten
}

/** Returns the attributes of an excerpt block, whose `src` always becomes the whole path. */
export function rewriteExcerptAttrs(attrs: string, matches: LinkTest, newRel: string): string {
  return attrs.replace(EXCERPT_SOURCE, (whole, double?: string, single?: string, bare?: string) => {
    const source = (double ?? single ?? bare ?? '').trim()
    if (source === '' || source.startsWith('book:') || !matches(source)) return whole
    return `src=${directiveValue(newRel)}`
  })
}

export function replaceTrimmed(text: string, replace: (trimmed: string) => string): string {
  const trimmed = text.trim()
  const start = text.length - text.trimStart().length
  return text.slice(0, start) + replace(trimmed) + text.slice(start + trimmed.length)
}

/** Returns the folder in an address, which changes only when the page moves to another folder. */
function rewriteHrefFolder(folder: string, oldRel: string, newRel: string): string {
  const [from, to] = [folderOf(oldRel), folderOf(newRel)]
  const plain = percentDecoded(folder)
  if (oldRel === '' || folder === '' || from === to || !`/${plain}`.endsWith(`/${from}`)) return folder
  const written = plain === folder ? to : to.split('/').map(encodeURIComponent).join('/')
  return plain.slice(0, plain.length - from.length) + written
}

/** Returns the page's folder with a slash at the end. */
export function folderOf(rel: string): string {
  return rel.slice(0, rel.lastIndexOf('/') + 1)
}

export function percentEncoded(text: string, characters: RegExp): string {
  return text.replace(characters, (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`)
}
