// A page as header and markdown body, whichever way it is stored. Writing a native document's body as markdown needs
// the editor library; where the header is enough, frontmatter.ts does without it.

import { type ParsedPage, parseMarkdownPage, type SplitPage, splitMarkdownFrontmatter } from './frontmatter.ts'
import { docToMarkdown } from './markdown.ts'
import { type NativeTopicDoc, parseNativeTopicDoc } from './nativeTopicDoc.ts'

/** Splits a page into header and body. Throws only for a damaged native document. */
export function splitFrontmatter(text: string): SplitPage {
  const native = parseNativeTopicDoc(text)
  if (!native) return splitMarkdownFrontmatter(text)
  return { ...splitMarkdownFrontmatter(native.head), body: docToMarkdown(native.doc) }
}

/** Reads a page's header and body. Throws only for a damaged native document. */
export function parsePage(text: string): ParsedPage {
  const native = parseNativeTopicDoc(text)
  return native ? parseNativePage(native) : parseMarkdownPage(text)
}

export function parseNativePage({ head, doc }: NativeTopicDoc): ParsedPage {
  return { ...parseMarkdownPage(head), body: docToMarkdown(doc) }
}
