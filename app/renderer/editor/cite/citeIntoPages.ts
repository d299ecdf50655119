// Puts a cited passage at the end of a summary, or into a new one. A summary that is open gets it in its editors.

import { lineBreakOf } from '@quillmere/core/lineBreakOf.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor } from '@tiptap/core'
import { i18n } from '../../i18n/index.ts'
import { flashCitedNode } from '../../widgets/flashCitedNode.ts'
import { changePage } from '../../wiki/changePage.ts'
import { docToMarkdown } from '../../wiki/format/markdown.ts'
import { noteUserSave } from '../../wiki/pages/typedWords.ts'
import { refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { markUserRewrite } from '../../wiki/review/pageState.ts'
import { createTopicOutput } from '../../wiki/topics/topicOutputs.ts'
import { unambiguousTopicName } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { openEditorsOf } from './openEditors.ts'

export function blockMarkdown(node: EditorNode): string {
  return docToMarkdown({ type: 'doc', content: [node] }).trim()
}

/** Appends a citation to a summary. Fails with a message for the user. */
export async function appendCitation(rel: string, node: EditorNode): Promise<void> {
  const editors = openEditorsOf(rel).filter((editor) => !editor.isDestroyed && editor.isEditable)
  for (const editor of editors) appendInEditor(editor, node)
  if (editors.length > 0) return

  const root = requiredRoot()
  function append(page: string): string {
    return page.trimEnd() + `\n\n${blockMarkdown(node)}\n`.replaceAll('\n', lineBreakOf(page))
  }
  await changePage(root, rel, append, {
    onWritten(texts) {
      noteUserSave(root, rel, texts)
      // The review snapshot gets the citation too, so that the assistant's changes stay the only ones to review. If that
      // fails, the citation is in the file all the same.
      return markUserRewrite(root, rel, texts, { transform: append }).catch(() => {})
    },
  })
  useWikiStore.getState().noteExternalWrite(rel)
  await useWikiIndexStore.getState().refresh()
}

/** Creates a summary with the citation, and returns its path. Fails with a message for the user. */
export async function createSummaryWithCitation(topicRel: string, node: EditorNode): Promise<string> {
  const root = requiredRoot()
  const { index } = useWikiIndexStore.getState()
  if (!index.byRel.has(topicRel)) throw new Error(i18n.t('editor:cite.topicNotFound'))
  const taken = [...index.byRel.keys(), ...useWikiStore.getState().tree.map(({ relPath }) => relPath)]
  const body = `${blockMarkdown(node)}\n`
  const rel = await createTopicOutput(root, unambiguousTopicName(index, topicRel), taken, { body })
  await refreshWikiTreeAndIndex()
  return rel
}

function appendInEditor({ state, view }: Editor, node: EditorNode): void {
  // An empty last paragraph is where the user will write on: it stays last.
  const last = state.doc.lastChild
  const end = state.doc.content.size - (last?.type.name === 'paragraph' && last.childCount === 0 ? last.nodeSize : 0)
  view.dispatch(state.tr.insert(end, state.schema.nodeFromJSON(node)))
  flashCitedNode(view.nodeDOM(end))
}

function requiredRoot(): string {
  const { root } = useWikiStore.getState()
  if (root === null) throw new Error(i18n.t('editor:cite.noWikiRoot'))
  return root
}
