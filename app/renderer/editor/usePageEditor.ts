// Makes the editor instance of one mounted page, reports its changes, and shows those that are made elsewhere.

import { type AnyExtension, Editor, type EditorOptions } from '@tiptap/core'
import type { Selection, Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import type { LatestProps, ShownText } from './editorProps.ts'
import { isModuleStateChange } from './modules/moduleChanges.ts'
import { attachNodeStore, type WikiNodeStore } from './nodes/nodeContext.ts'
import { loadPageContent } from './pageContent.ts'
import { replaceChanges } from './replaceChanges.ts'

/** The editor reads the finished word from the page a moment after the input method has reported its end. */
const COMPOSED_DELAY_MS = 30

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
      const tr = state.tr.setMeta('addToHistory', false).setMeta('preventUpdate', true)
      replaceChanges(tr, schema.nodeFromJSON(changed.initial), view.editable && view.hasFocus())
      if (view.composing && !keepsBlockAt(tr, state.selection)) return wordEnd(view)
      content = changed
      // Any step drops the marks that were switched on for the next key.
      if (tr.docChanged) view.dispatch(state.storedMarks ? tr.setStoredMarks(state.storedMarks) : tr)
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

function keepsBlockAt({ mapping, doc }: Transaction, { $from }: Selection): boolean {
  return doc.resolve(mapping.map($from.pos)).node(1) === $from.node(1)
}

function wordEnd({ dom }: EditorView): Promise<void> {
  return new Promise((resolve) => {
    dom.addEventListener('compositionend', () => setTimeout(resolve, COMPOSED_DELAY_MS), { once: true })
  })
}
