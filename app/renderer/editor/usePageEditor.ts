// Makes the editor instance of one mounted page, reports its changes, and shows those that are made elsewhere.

import { type AnyExtension, Editor, type EditorOptions } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Selection, Transaction } from '@tiptap/pm/state'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import type { LatestProps, ShownText } from './editorProps.ts'
import { isModuleStateChange } from './modules/moduleChanges.ts'
import { attachNodeStore, type WikiNodeStore } from './nodes/nodeContext.ts'
import { loadPageContent } from './pageContent.ts'
import { replaceChanges } from './replaceChanges.ts'
import { wordEnd } from './wordEnd.ts'

interface PageEditorOptions {
  latest: LatestProps
  nodeStore: WikiNodeStore
  readOnly: boolean
  /** Asked once, when the editor is made. */
  setUp(): { extensions: AnyExtension[]; editorProps?: EditorOptions['editorProps'] }
}

/** Null only in the first render, which is never painted. No later render makes a new editor. */
export function usePageEditor({ latest, nodeStore, readOnly, setUp }: PageEditorOptions): Editor | null {
  const [editor, setEditor] = useState<Editor | null>(null)

  const create = useEffectEvent(() => {
    let content = loadPageContent(latest.current)
    const { extensions, editorProps } = setUp()
    const editor = new Editor({
      content: content.initial,
      extensions,
      editable: !readOnly,
      editorProps: {
        ...editorProps,
        attributes: { class: 'page-text', spellcheck: 'false', 'aria-label': i18n.t('editor:common.pageText') },
      },
      // It looks through every change for deleted nodes, to tell listeners that we don't have.
      enableCoreExtensions: { delete: false },
      onBeforeCreate: ({ editor }) => attachNodeStore(editor, nodeStore),
      onUpdate({ editor, transaction }) {
        const change = { isModuleState: isModuleStateChange(transaction) }
        if (!latest.current.readOnly) content.report(editor.state.doc, latest.current, change)
      },
    })

    function update(text: Parameters<ShownText['update']>[0]): Promise<void> | null {
      const { view, state, schema } = editor
      const changed = loadPageContent({ ...latest.current, ...text })
      const tr = transactionTo(schema.nodeFromJSON(changed.initial), state, view.editable && view.hasFocus())
      if (view.composing && !keepsBlockAt(tr, state.selection)) return wordEnd(view.dom)
      content = changed
      // Any step drops the marks that were switched on for the next key.
      if (state.storedMarks) tr.setStoredMarks(state.storedMarks)
      if (tr.docChanged) view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', true))
      return null
    }
    return { editor, update }
  })

  useLayoutEffect(() => {
    const { editor, update } = create()
    setEditor(editor)
    const stopShowing = latest.current.onShown?.({ update })
    return () => {
      stopShowing?.()
      editor.destroy()
    }
  }, [latest])

  useLayoutEffect(() => {
    if (!editor || editor.isDestroyed || editor.isEditable !== readOnly) return
    // Without the second argument this would count as a change, and looking at a page would write it.
    editor.setEditable(!readOnly, false)
    // Node views hear only of transactions.
    editor.view.dispatch(editor.state.tr)
  }, [editor, readOnly])

  return editor
}

function transactionTo(wanted: Node, state: EditorState, isTyping: boolean): Transaction {
  try {
    const { tr } = state
    replaceChanges(tr, wanted, isTyping)
    return tr
  } catch (error) {
    // An old text on the screen would be worse than a caret that has moved.
    console.error('[editor] replaces the whole page:', error)
    return state.tr.replaceWith(0, state.doc.content.size, wanted.content)
  }
}

function keepsBlockAt({ mapping, doc }: Transaction, { $from }: Selection): boolean {
  return doc.resolve(mapping.map($from.pos)).node(1) === $from.node(1)
}
