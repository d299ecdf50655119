// The two ends of the editor: the document that it starts with, and how it reports a changed one.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { normalizeLeadingTitleDoc } from '@quillmere/core/wiki/leadingTitleDoc.ts'
import { normalizeLeadingTitle } from '@quillmere/core/wikiMarkup.ts'
import type { Node } from '@tiptap/pm/model'
import { loadBody } from '../wiki/format/markdown.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { docToJson } from './docToJson.ts'
import type { EditorChange, WikiEditorProps } from './editorProps.ts'

export interface PageContent {
  initial: EditorNode
  report(doc: Node, to: WikiEditorProps, change: EditorChange): void
}

export function loadPageContent({ body = '', document, fragment, rel }: WikiEditorProps): PageContent {
  if (document) {
    return {
      initial: fragment ? document : normalizeLeadingTitleDoc(document, titleOfRel(rel)).doc,
      report: (doc, to, change) => to.onDocumentChange?.(docToJson(doc), change),
    }
  }
  const shownUnder = (title: string) => (fragment ? body : normalizeLeadingTitle(body, title).body)
  const loaded = shownUnder(titleOfRel(rel))
  const { doc: initial, write } = loadBody(loaded)
  return {
    initial,
    report(doc, to, change) {
      const markdown = write(doc)
      // An edit that is taken back leaves the file as it was, even with a title that the editor does not show. After a
      // rename the editor would show it.
      const isAsLoaded = markdown === loaded && shownUnder(titleOfRel(to.rel)) === loaded
      to.onChange?.(isAsLoaded ? body : markdown, change)
    },
  }
}
