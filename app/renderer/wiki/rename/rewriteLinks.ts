// Makes every reference in one page follow another page to its new path. What does not change keeps its bytes, and in
// a native document its identity.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { replaceExcerptAttrs, replaceLinks } from '@quillmere/core/wiki/markdownLinks.ts'
import { parseWikiLinkInner } from '@quillmere/core/wiki/wikiLinks.ts'
import { pageHead } from '../format/frontmatter.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { resolveTopicName, resolveWikiLink, type TitleIndex } from '../links.ts'
import type { WikiPageType } from '../wikiIndex.ts'
import { rewriteFrontmatterRefs } from './headerRefs.ts'
import { type LinkTest, rewriteExcerptAttrs, rewriteMarkdownHref, rewriteWikiLink } from './linkTargets.ts'

/**
 * Returns the text with its references adapted. `names` is the title index from before the rename; `fromType` is the
 * kind of the page that `text` belongs to.
 */
export function rewriteTopicLinksInText(
  text: string,
  names: TitleIndex,
  fromType: WikiPageType,
  oldRel: string,
  newRel: string,
): string {
  // Spelling does not matter here, only where the index leads a name. The index must therefore
  // still hold oldRel, or nothing would match.
  const matches = (name: string) => resolveWikiLink(names, name, fromType)?.rel === oldRel
  const matchesTopic = (name: string) => resolveTopicName(names, name)?.rel === oldRel
  const rewriteHeader = (page: string) => rewriteFrontmatterRefs(page, matches, newRel, matchesTopic)

  const native = parseNativeTopicDoc(text)
  if (!native) {
    // The header is cut off and rewritten apart, so the link and excerpt passes see just the text
    // below it.
    const { length } = pageHead(text)
    const body = rewriteMarkdownLinks(text.slice(length), matches, newRel, oldRel)
    return rewriteHeader(text.slice(0, length)) + rewriteMarkdownExcerpts(body, matches, newRel)
  }
  const doc = rewriteNativeExcerpts(rewriteNativeLinks(native.doc, matches, newRel, oldRel), matches, newRel)
  const head = rewriteHeader(native.head)
  // The rewrites hand back the very same doc when nothing in it changed, so comparing identity is
  // enough. The text then goes back as it came: serializing could lay it out differently, and
  // rewriteBriefings takes a differing text as one to write.
  return doc === native.doc && head === native.head ? text : serializeNativeTopicDoc({ ...native, head, doc })
}

export function rewriteMarkdownLinks(text: string, matches: LinkTest, newRel: string, oldRel: string): string {
  return replaceLinks(text, {
    wikiLink: (inner) => (matches(inner) ? rewriteWikiLink(inner, newRel, matches) : null),
    destination: (href) => rewriteMarkdownHref(href, matches, newRel, oldRel),
  })
}

export function rewriteMarkdownExcerpts(text: string, matches: LinkTest, newRel: string): string {
  return replaceExcerptAttrs(text, (attrs) => rewriteExcerptAttrs(attrs, matches, newRel))
}

export function rewriteNativeLinks<Doc extends EditorNode>(
  doc: Doc,
  matches: LinkTest,
  newRel: string,
  oldRel: string,
): Doc {
  function rewriteMark(mark: NonNullable<EditorNode['marks']>[number]) {
    const old = mark.type === 'link' ? mark.attrs?.href : null
    const href = typeof old === 'string' ? rewriteMarkdownHref(old, matches, newRel, oldRel) : null
    // A null href means that the address stays. Returning the mark itself lets mapKeepingIdentity
    // see that nothing changed.
    return href === null ? mark : { ...mark, attrs: { ...mark.attrs, href } }
  }
  function rewriteLinkNode(node: EditorNode): EditorNode {
    // Without its brackets, [[Old|label]] gives Old|label. If raw is missing or holds nothing but
    // brackets, target is used, and a node with neither is left alone.
    const inner = String(node.attrs?.raw ?? '').replace(/^\[\[|\]\]$/g, '') || String(node.attrs?.target ?? '')
    if (inner === '' || !matches(inner)) return node
    const raw = rewriteWikiLink(inner, newRel, matches)
    // The rewritten link comes with its brackets, hence the slice. Parsing target out of the new
    // raw keeps the two attributes in agreement.
    return { ...node, attrs: { ...node.attrs, raw, target: parseWikiLinkInner(raw.slice(2, -2)).target } }
  }
  return mapNodes(doc, (old) => {
    const node = old.type === 'wikiLink' ? rewriteLinkNode(old) : old
    const marks = mapKeepingIdentity(node.marks, rewriteMark)
    return marks === node.marks ? node : { ...node, marks }
  })
}

export function rewriteNativeExcerpts<Doc extends EditorNode>(doc: Doc, matches: LinkTest, newRel: string): Doc {
  return mapNodes(doc, (node) => {
    const { name, attrsRaw: old } = node.attrs ?? {}
    if (node.type !== 'wikiContainer' || name !== 'excerpt' || typeof old !== 'string') return node
    const attrsRaw = rewriteExcerptAttrs(old, matches, newRel)
    return attrsRaw === old ? node : { ...node, attrs: { ...node.attrs, attrsRaw } }
  })
}

/**
 * Works from the leaves up: change receives a node whose children are already done, and the root
 * passes through it last.
 */
function mapNodes<Node extends EditorNode>(node: Node, change: (node: EditorNode) => EditorNode): Node {
  const content = mapKeepingIdentity(node.content, (child) => mapNodes(child, change))
  return change(content === node.content ? node : { ...node, content }) as Node
}

/**
 * Returns the old list unless some item became another object. One changed link thus copies its
 * paragraph and the nodes above it, while the siblings stay shared. An undefined list stays
 * undefined, so a node gains no empty content or marks.
 */
function mapKeepingIdentity<T>(list: T[] | undefined, change: (item: T) => T): T[] | undefined {
  const changed = list?.map(change)
  return changed?.some((item, at) => item !== list?.[at]) ? changed : list
}
