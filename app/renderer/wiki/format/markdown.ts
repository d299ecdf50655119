// A page body as the editor's document, and back. The body is the text after the frontmatter.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { wikiEditorSchema } from './extensions.ts'
import { emptyParagraph, type PageSource, readPageSource } from './pageSource.ts'
import { createPageWriter, type PageWriter, writeWithoutSource } from './pageWriter.ts'

export interface LoadedBody {
  doc: EditorNode
  /**
   * Writes the editor's live document. Fast enough for every key: only nodes that it has not seen before cost anything.
   */
  write: PageWriter
}

/** Returns the body as a document, which has at least one node. */
export function markdownToDoc(body: string): EditorNode {
  return docOf(readPageSource(body))
}

/**
 * Returns the document as text. With the body that it was loaded from, all that has not changed is written as it stood
 * there, the white space at both ends too. Without that body the text is in the writer's own spelling and has no white
 * space at its end.
 */
export function docToMarkdown(doc: EditorNode, loadedBody?: string): string {
  if (loadedBody === undefined) return writeWithoutSource(doc.content ?? [])
  return loadBody(loadedBody).write(wikiEditorSchema().nodeFromJSON(doc))
}

/** Does for an editor what `markdownToDoc` and `docToMarkdown` do, and reads the body only once. */
export function loadBody(body: string): LoadedBody {
  const source = readPageSource(body)
  let writer: PageWriter | undefined
  return {
    doc: docOf(source),
    write(doc) {
      writer ??= createPageWriter(source)
      return writer(doc)
    },
  }
}

function docOf({ blocks }: PageSource): EditorNode {
  return { type: 'doc', content: blocks.length > 0 ? blocks.map(({ node }) => node) : [emptyParagraph()] }
}
