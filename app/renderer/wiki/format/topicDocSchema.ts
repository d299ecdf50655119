// Compares native topic documents with the editor's schema: tells whether the editor can hold one without losing
// anything, and makes one of a markdown page.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { NATIVE_TOPIC_FORMAT } from '@quillmere/core/wiki/folders.ts'
import { splitMarkdownPage } from '@quillmere/core/wiki/headerLines.ts'
import { i18n } from '../../i18n/index.ts'
import { wikiEditorSchema } from './extensions.ts'
import { markdownToDoc } from './markdown.ts'
import { assertModuleAttrs } from './moduleAttrs.ts'
import { type NativeTopicDoc, parseNativeTopicDoc } from './nativeTopicDoc.ts'

/**
 * Throws if the document holds something that the editor does not know: it would drop that silently, and the next save
 * would lose it.
 */
export function checkTopicDocSchema(doc: EditorNode): void {
  checkNode(doc)
  wikiEditorSchema().nodeFromJSON(doc).check()
}

/** Returns the native document that the text holds, or makes one of a markdown page. */
export function toNativeTopicDoc(text: string): NativeTopicDoc {
  const native = parseNativeTopicDoc(text)
  if (native) return native
  const { body } = splitMarkdownPage(text)
  // The way through the schema fills in every default, as the editor will.
  const doc = wikiEditorSchema().nodeFromJSON(markdownToDoc(body)).toJSON()
  return { format: NATIVE_TOPIC_FORMAT, version: 1, head: text.slice(0, text.length - body.length), doc }
}

function checkNode({ type, attrs, marks, content }: EditorNode): void {
  const schema = wikiEditorSchema()
  const nodeType = schema.nodes[type]
  if (!nodeType) throw new Error(i18n.t('page:topicDoc.unsupportedNode', { type }))
  if (type === 'interactiveModule') assertModuleAttrs(attrs ?? {})
  const key = undeclaredKey(attrs, nodeType.spec.attrs)
  if (key !== undefined) throw new Error(i18n.t('page:topicDoc.unsupportedAttr', { key }))
  for (const mark of marks ?? []) {
    const markType = schema.marks[mark.type]
    if (!markType) throw new Error(i18n.t('page:topicDoc.unsupportedMark', { type: mark.type }))
    const key = undeclaredKey(mark.attrs, markType.spec.attrs)
    if (key !== undefined) throw new Error(i18n.t('page:topicDoc.unsupportedMarkAttr', { key }))
  }
  for (const child of content ?? []) checkNode(child)
}

function undeclaredKey(attrs: object | undefined, declared: object = {}): string | undefined {
  return Object.keys(attrs ?? {}).find((key) => !Object.hasOwn(declared, key))
}
