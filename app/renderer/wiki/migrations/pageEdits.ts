// The edits that the migrations share: what leaves a page's header must arrive in its body.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { resolveLocalHref } from '@quillmere/core/wiki/localHref.ts'
import { replaceLinks } from '@quillmere/core/wiki/markdownLinks.ts'
import { extractLinkNames } from '@quillmere/core/wiki/pageLinks.ts'
import { type HeaderData, parseYamlSubset } from '@quillmere/core/wiki/yamlSubset.ts'
import { currentUiLanguage } from '../../i18n/index.ts'
import {
  legacyRelations,
  pageHead,
  readPageMeta,
  setPageTopic,
  splitMarkdownFrontmatter,
} from '../format/frontmatter.ts'
import { markdownToDoc } from '../format/markdown.ts'
import { type NativeTopicDoc, parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { linkableName, unwrapLinkName } from '../links.ts'
import { bookReferencesLine } from '../pages/knowledgePages.ts'
import { percentEncoded } from '../rename/linkTargets.ts'

/**
 * The address of an attachment, recognised by its extension: the "t" of "$E[X](t)$" and the remark in "[1](see above)"
 * only look like addresses. So does "[1](see a.txt)": of most kinds, an address with blanks has angle brackets.
 */
const ATTACHMENT =
  /(?:\.(?:png|jpe?g|gif|webp|svg|pdf)|^(?:<.*|\S+)\.(?:avif|bmp|csv|docx?|epub|heic|m4a|mov|mp[34]|od[pst]|ogg|pptx?|tiff?|txt|wav|webm|xlsx?|zip))(?:[#>]|$)/i

export function headerDataOf(text: string): HeaderData {
  return parseYamlSubset(splitMarkdownFrontmatter(pageHead(text)).block ?? []).data
}

/** Returns the parents of the `relations` block; without the block, the page's topic. */
export function parentNamesOf(text: string): string[] {
  const names = legacyRelations(text)?.parent ?? [readPageMeta(text).topic ?? '']
  return names.map((name) => name.trim()).filter(Boolean)
}

/** Returns the text with these parents: the first becomes the page's topic, the others a line of related links. */
export function withParents(text: string, [topic, ...others]: readonly string[]): string {
  return topic === undefined ? text : appendRelatedLine(setPageTopic(text, topic), others)
}

export function appendRelatedLine(text: string, names: readonly string[]): string {
  const links = [...new Set(names.map(unwrapLinkName).filter(Boolean))].map((name) => `[[${linkableName(name)}]]`)
  if (links.length === 0) return text
  const line = currentUiLanguage() === 'en' ? `Related: ${links.join(', ')}` : `相关：${links.join('、')}`

  const native = parseNativeTopicDoc(text)
  if (native) {
    const content = [...(isEmptyNote(native) ? [] : native.doc.content), ...(markdownToDoc(line).content ?? [])]
    return serializeNativeTopicDoc({ ...native, doc: { ...native.doc, content } })
  }
  const end = lineEndOf(text)
  return [text.trimEnd(), line].filter(Boolean).join(end + end) + end
}

/** Adds a line after the header that cites those sources which the body does not cite yet. */
export function insertBookReferences(markdown: string, bookIds: readonly string[]): string {
  const head = pageHead(markdown)
  const body = markdown.slice(head.length)
  const cited = new Set(extractLinkNames(body).map(bookIdOfTarget))
  const line = bookReferencesLine(bookIds.filter((id) => !cited.has(id)))
  if (line === '') return markdown
  const end = lineEndOf(markdown)
  const rest = body.replace(/^(?:[ \t]*(?:\r?\n|$))+/, '')
  const closedHead = head.includes('---') ? head.replace(/(?:\r?\n)?$/, end + end) : head
  return closedHead + line + end + (rest && end + rest)
}

/** Adapts the addresses of attachments when the page moves, since they are found by their path from the page. */
export function withAddressesMoved(markdown: string, oldRel: string, newRel: string): string {
  return replaceLinks(markdown, {
    destination(href) {
      const isBracketed = href.startsWith('<')
      const address = isBracketed ? href.slice(1, -1) : href
      if (!ATTACHMENT.test(href)) return null
      const from = isBracketed ? oldRel : percentEncoded(oldRel, /[% ()]/g)
      const [before, after] = [resolveLocalHref(address, from), resolveLocalHref(address, newRel)]
      if (before.kind !== 'local' || (after.kind === 'local' && after.rel === before.rel)) return null
      const moved = '../'.repeat(newRel.split('/').length - 1) + before.rel
      return isBracketed ? `<${moved}>` : moved
    },
  })
}

export function sameBodyText(a: string, b: string): boolean {
  const plainBody = (text: string) => text.slice(pageHead(text).length).replaceAll('\r\n', '\n').trim()
  return plainBody(a) === plainBody(b)
}

export function isEmptyNote({ doc }: NativeTopicDoc): boolean {
  return doc.content.every(({ type, content }) => type === 'paragraph' && !content?.length)
}

function lineEndOf(text: string): string {
  return /\r?\n/.exec(text)?.[0] ?? '\n'
}
