// A page taken apart for editing, and put together again for saving. The editor only ever sees the body, so whatever
// stands around it in the file comes back byte for byte.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { topicNativeRel } from '@quillmere/core/wiki/folders.ts'
import { joinPageText, pageHead } from '../../wiki/format/frontmatter.ts'
import { type NativeTopicDoc, parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { checkTopicDocSchema, toNativeTopicDoc } from '../../wiki/format/topicDocSchema.ts'

export interface PageTextParts {
  head: string
  body: string
  /** The white space at the end of the file. */
  tail: string
}

export interface PageDraft extends PageTextParts {
  /** Null for any page but a topic. A topic has an empty `body`, and the same `head` as here. */
  topic: NativeTopicDoc | null
  /** The page as it would be saved. */
  fullText: string
}

export type DraftChange = Partial<Pick<PageTextParts, 'head' | 'body'> & { doc: EditorNode }>

export function isTopicRel(rel: string): boolean {
  return topicNativeRel(rel) !== null
}

export function splitPageText(text: string): PageTextParts {
  const head = pageHead(text)
  if (parseNativeTopicDoc(text)) return { head, body: '', tail: '' }
  const body = text.slice(head.length).trimEnd()
  return { head, body, tail: text.slice(head.length + body.length) }
}

/**
 * Returns the draft of a page's text, for an older topic in markdown in its native form. Throws for a topic that the
 * editor cannot show whole.
 */
export function draftOfText(rel: string, text: string): PageDraft {
  if (!isTopicRel(rel)) return { ...splitPageText(text), topic: null, fullText: text }
  const topic = toNativeTopicDoc(text)
  checkTopicDocSchema(topic.doc)
  const fullText = parseNativeTopicDoc(text) ? text : serializeNativeTopicDoc(topic)
  return { head: topic.head, body: '', tail: '', topic, fullText }
}

export function changeDraft(draft: PageDraft, change: DraftChange): PageDraft {
  const { head = draft.head, body = draft.body, doc } = change
  if (!draft.topic) return { ...draft, head, body, fullText: joinPageText(head, body) + draft.tail }
  const topic: NativeTopicDoc = { ...draft.topic, head }
  if (doc) topic.doc = { ...doc, content: doc.content ?? [] }
  return { ...draft, head, topic, fullText: serializeNativeTopicDoc(topic) }
}

/** Returns whether an editor would show the same for both drafts. */
export function haveSameBody(a: PageDraft, b: PageDraft): boolean {
  return a.body.trimEnd() === b.body.trimEnd() && JSON.stringify(a.topic?.doc) === JSON.stringify(b.topic?.doc)
}
