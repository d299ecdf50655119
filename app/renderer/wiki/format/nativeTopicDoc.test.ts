/*
 * Tests the stored JSON of a topic's page: which texts count as native, which are refused and with
 * what message, and whether a converted markdown page still says the same. `parseNativeTopicDoc`
 * looks at the outer fields and the folders only, while `checkTopicDocSchema` judges the nodes
 * inside the document, so each has its own table of failures.
 */
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { expect, test } from 'vitest'
import { parseNativeTopicDoc, placeMaterials, serializeNativeTopicDoc } from './nativeTopicDoc.ts'
import { parsePage } from './parsePage.ts'
import { checkTopicDocSchema, toNativeTopicDoc } from './topicDocSchema.ts'

/**
 * `fields` is spread last, so a case replaces just the part it is about in an otherwise valid
 * document.
 */
const stored = (fields: object = {}) =>
  JSON.stringify({ format: 'quillmere-topic', version: 1, head: '', doc: { type: 'doc', content: [] }, ...fields })
/**
 * Without `parentId` the key is undefined and `JSON.stringify` drops it. So `folder('a')` is
 * stored without a parent and refused, unlike `folder('a', null)`.
 */
const folder = (id: string, parentId?: string | null) => ({ id, name: id, parentId })
const withMaterials = (folders: unknown[], placements: unknown = {}) => stored({ materials: { folders, placements } })

// Folder b may name its parent a before a is listed. The last row has version 2 and still gives no
// error, because the format is compared before the version.
test.each<[string, boolean]>([
  [`\n\n${stored()}`, true],
  [`\uFEFF${stored()}`, true],
  [withMaterials([folder('b', 'a'), folder('a', null)], { 'book:1': 'b', 'book:2': null }), true],
  ['{ braces } begin this page', false],
  [stored({ format: 'other', version: 2 }), false],
])('%j is a native document: %s', (text, isNative) => {
  expect(parseNativeTopicDoc(text) !== null).toBe(isNative)
})

// In the cyclic case c itself is outside the loop: the walk from c goes to a, b and a again, and
// stops at the repeated a.
test.each([
  [stored({ version: 2 }), "file format isn't supported"],
  [stored({ head: null }), "file format isn't supported"],
  [stored({ doc: { type: 'doc' } }), "file format isn't supported"],
  [withMaterials([], []), 'folders are in an unsupported format'],
  [withMaterials([folder('a')]), 'folders are in an unsupported format'],
  [withMaterials([folder('a', null), folder('a', null)]), 'folders are in an unsupported format'],
  [withMaterials([folder('a', 'x')]), 'The target folder'],
  [withMaterials([folder('c', 'a'), folder('a', 'b'), folder('b', 'a')]), 'into itself'],
  [withMaterials([], { 'book:1': 'x' }), "The source's folder"],
])('the document %s is refused', (text, message) => {
  expect(() => parseNativeTopicDoc(text)).toThrow(message)
})

test('sources are placed in a folder that exists, or at the top level', () => {
  const materials = { folders: [{ id: 'a', name: 'A', parentId: null }], placements: { 'book:1': 'a', 'book:2': 'a' } }
  // `book:2` moves out of folder a, `book:3` is new, and `book:1` keeps its place as it isn't
  // among the keys.
  expect(placeMaterials(materials, ['book:2', 'book:3'], null)).toEqual({
    folders: materials.folders,
    placements: { 'book:1': 'a', 'book:2': null, 'book:3': null },
  })
  expect(() => placeMaterials(materials, ['book:1'], 'x')).toThrow('The target folder')
})

const marked = (mark: { type: string; attrs?: Record<string, unknown> }): EditorNode => ({
  type: 'paragraph',
  content: [{ type: 'text', text: 'a', marks: [mark] }],
})

test.each<[EditorNode, string]>([
  [{ type: 'blockquote', content: [{ type: 'poll' }] }, 'unsupported content type: poll'],
  [{ type: 'paragraph', attrs: { colour: 'red' } }, 'unsupported attribute: colour'],
  [marked({ type: 'glow' }), 'unsupported format: glow'],
  [marked({ type: 'bold', attrs: { weight: 900 } }), 'unsupported format attribute: weight'],
  [{ type: 'interactiveModule', attrs: { version: 7 } }, 'module version'],
  [{ type: 'text', text: 'outside any paragraph' }, 'Invalid content'],
])('the editor cannot hold %j', (node, message) => {
  expect(() => checkTopicDocSchema({ type: 'doc', content: [node] })).toThrow(message)
})

test.each([
  ['\uFEFF---\r\nstatus: 已回答\r\n---\r\n', 'See [[Ice]] and **snow**. ^abc123\n\n- one\n- two'],
  ['', 'No header.'],
  ['', ''],
])('a markdown page becomes a native document that says the same: %j %j', (head, body) => {
  const native = toNativeTopicDoc(head + body)
  const text = serializeNativeTopicDoc(native)
  // Has no `expect`, as it throws when the editor can't hold the document.
  checkTopicDocSchema(native.doc)
  expect(native.head).toBe(head)
  // A text that is already native must come through the conversion unchanged.
  expect(toNativeTopicDoc(text)).toEqual(native)
  expect(parsePage(text)).toEqual(parsePage(head + body))
})
