// A topic's page as it is stored: JSON that holds the header's text, the editor's document and the folders of the
// topic's sources. What needs the editor's schema lies in topicDocSchema.ts.

import { isRecord } from '@quillmere/core/isRecord.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { NATIVE_TOPIC_FORMAT } from '@quillmere/core/wiki/folders.ts'
import { i18n } from '../../i18n/index.ts'

export interface MaterialFolder {
  id: string
  name: string
  /** The id of the folder around this one; null at the top level. */
  parentId: string | null
}

export interface TopicMaterials {
  folders: readonly MaterialFolder[]
  /** The folder of each source: the keys are "book:<id>", the values a folder's id, or null for the top level. */
  placements: Readonly<Record<string, string | null>>
}

/** The stored document. Fields that are not named here pass through every reader and writer. */
export interface NativeTopicDoc {
  format: typeof NATIVE_TOPIC_FORMAT
  version: 1
  /** The frontmatter with its fences, exactly as in a markdown page; empty without one. */
  head: string
  doc: EditorNode & { content: EditorNode[] }
  materials?: TopicMaterials
  /** True when the topic's writing lives in its summary pages, not in this body. */
  noResearchNote?: boolean
}

export const EMPTY_MATERIALS: TopicMaterials = { folders: [], placements: {} }

/**
 * Returns the document, or null for any other text, which counts as markdown. Throws for another version or shape, and
 * for bad materials.
 */
export function parseNativeTopicDoc(text: string): NativeTopicDoc | null {
  const value = jsonObjectIn(text)
  if (value?.format !== NATIVE_TOPIC_FORMAT) return null
  const { version, head, doc, materials } = value
  const hasDoc = isRecord(doc) && doc.type === 'doc' && Array.isArray(doc.content)
  if (version !== 1 || typeof head !== 'string' || !hasDoc) throw new Error(i18n.t('page:topicDoc.unsupportedFormat'))
  if (materials !== undefined) validateMaterials(materials)
  return value as unknown as NativeTopicDoc
}

export function serializeNativeTopicDoc(native: NativeTopicDoc): string {
  return `${JSON.stringify(native, null, 2)}\n`
}

/** Throws unless the folders form a forest and every source lies in one of them or at the top level. */
export function validateMaterials(materials: unknown): asserts materials is TopicMaterials {
  if (!isRecord(materials) || !Array.isArray(materials.folders) || !isRecord(materials.placements)) {
    throw new Error(i18n.t('page:materials.invalidFolders'))
  }
  const parents = new Map<unknown, string | null>()
  for (const folder of materials.folders) {
    if (!isFolder(folder) || parents.has(folder.id)) throw new Error(i18n.t('page:materials.invalidFolders'))
    parents.set(folder.id, folder.parentId)
  }
  for (const [id, parentId] of parents) {
    const seen = new Set([id])
    for (let above = parentId; above !== null; above = parents.get(above) ?? null) {
      if (!parents.has(above)) throw new Error(i18n.t('page:materials.targetMissing'))
      if (seen.has(above)) throw new Error(i18n.t('page:materials.cyclicMove'))
      seen.add(above)
    }
  }
  if (Object.values(materials.placements).some((folderId) => folderId !== null && !parents.has(folderId))) {
    throw new Error(i18n.t('page:materials.sourceFolderMissing'))
  }
}

export function placeMaterials(
  materials: TopicMaterials,
  keys: readonly string[],
  folderId: string | null,
): TopicMaterials {
  if (folderId !== null && !materials.folders.some(({ id }) => id === folderId)) {
    throw new Error(i18n.t('page:materials.targetMissing'))
  }
  const placed = Object.fromEntries(keys.map((key) => [key, folderId]))
  return { ...materials, placements: { ...materials.placements, ...placed } }
}

function jsonObjectIn(text: string): Record<string, unknown> | null {
  // The trimming also takes off a byte-order mark, which JSON does not allow and some editors add.
  const json = text.trimStart()
  if (!json.startsWith('{')) return null
  try {
    return JSON.parse(json)
  } catch {
    // Markdown may begin with a brace too.
    return null
  }
}

function isFolder(value: unknown): value is MaterialFolder {
  if (!isRecord(value)) return false
  const { id, name, parentId } = value
  const isNamed = typeof id === 'string' && id !== '' && typeof name === 'string' && name.trim() !== ''
  return isNamed && (parentId === null || typeof parentId === 'string')
}
