// Makes the editor instance of one mounted page, and reports its changes.

import { type AnyExtension, Editor, type EditorOptions } from '@tiptap/core'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import type { LatestProps } from './editorProps.ts'
import { isModuleStateChange } from './modules/moduleChanges.ts'
import { attachNodeStore, type WikiNodeStore } from './nodes/nodeContext.ts'
import { loadPageContent } from './pageContent.ts'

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
    const content = loadPageContent(latest.current)
    const { extensions, editorProps } = setUp()
    return new Editor({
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
  })

  useLayoutEffect(() => {
    const created = create()
    setEditor(created)
    return () => created.destroy()
  }, [])

  useLayoutEffect(() => {
    if (!editor || editor.isDestroyed || editor.isEditable !== readOnly) return
    // Without the second argument this would count as a change, and looking at a page would write it.
    editor.setEditable(!readOnly, false)
    // Node views hear only of transactions.
    editor.view.dispatch(editor.state.tr)
  }, [editor, readOnly])

  return editor
}
