// Makes the editor instance of one mounted page, reports its changes, and shows those that are made elsewhere.

import { type AnyExtension, Editor, type EditorOptions } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import { finishBeforeEnding } from '../platform/ending.ts'
import type { EditorChange, LatestProps, ShownText } from './editorProps.ts'
import { isModuleStateChange } from './modules/moduleChanges.ts'
import { attachNodeStore, type WikiNodeStore } from './nodes/nodeContext.ts'
import { loadPageContent } from './pageContent.ts'
import { replaceChanges } from './replaceChanges.ts'
import { withSteadyLine } from './steadyLine.ts'
import { wordEnd } from './wordEnd.ts'

interface PageEditorOptions {
  latest: LatestProps
  nodeStore: WikiNodeStore
  readOnly: boolean
  /** Returns the editor's extensions and props. Called once, when the editor is made. */
  setUp(): { extensions: AnyExtension[]; editorProps?: EditorOptions['editorProps'] }
}

/** Returns the editor, and null only in the first render, which is never painted. No later render makes a new one. */
export function usePageEditor({ latest, nodeStore, readOnly, setUp }: PageEditorOptions): Editor | null {
  const [editor, setEditor] = useState<Editor | null>(null)

  const create = useEffectEvent(() => {
    let content = loadPageContent(latest.current)
    /**
     * A word that an input method is composing. Its letters belong to the page's text only once it has ended: the promise
     * resolves when it was reported.
     */
    let word: Promise<void> | null = null
    const { extensions, editorProps } = setUp()
    const editor = new Editor({
      content: content.initial,
      extensions,
      editable: !readOnly,
      editorProps: {
        ...editorProps,
        attributes: { class: 'page-text', spellcheck: 'false', 'aria-label': i18n.t('editor:common.pageText') },
      },
      // This extension would look through every change for deleted nodes, to tell listeners that we don't have.
      enableCoreExtensions: { delete: false },
      onBeforeCreate: ({ editor }) => attachNodeStore(editor, nodeStore),
      onUpdate({ editor, transaction }) {
        // A word that has not been reported yet goes out together with a module's state, and is the user's edit.
        const isModuleState = word === null && isModuleStateChange(transaction)
        if (editor.view.composing && !isModuleState) {
          word ??= reportAtEnd()
          return
        }
        word = null
        report({ isModuleState })
      },
    })
    // The next word can begin at the very moment when the last one ends.
    editor.view.dom.addEventListener('compositionstart', reportWord)
    const stopFinishing = finishBeforeEnding(reportWord)

    function report(change: EditorChange): void {
      if (!latest.current.readOnly) content.report(editor.state.doc, latest.current, change)
    }

    function reportAtEnd(): Promise<void> {
      const reported = wordEnd(editor.view.dom).then(() => {
        if (word === reported) reportWord()
      })
      return reported
    }

    function reportWord(): void {
      if (!word) return
      word = null
      report({ isModuleState: false })
    }

    function update(text: Parameters<ShownText['update']>[0]): Promise<void> | null {
      const wordEnds = unfinishedWord()
      if (wordEnds) return wordEnds
      const { view, state, schema } = editor
      content = loadPageContent({ ...latest.current, ...text })
      const tr = transactionTo(schema.nodeFromJSON(content.initial), state)
      // Any step drops the marks that were switched on for the next key.
      if (state.storedMarks) tr.setStoredMarks(state.storedMarks)
      tr.setMeta('addToHistory', false).setMeta('preventUpdate', true)
      if (tr.docChanged) withSteadyLine(view, () => view.dispatch(tr))
      return null
    }

    function unfinishedWord(): Promise<void> | null {
      return word ?? (editor.view.composing ? wordEnd(editor.view.dom) : null)
    }

    /** Reports an unfinished word first: the page's view may be closed in the middle of one. */
    function destroy(): void {
      reportWord()
      stopFinishing()
      editor.destroy()
    }
    return { editor, shown: { update, unfinishedWord }, destroy }
  })

  useLayoutEffect(() => {
    const { editor, shown, destroy } = create()
    setEditor(editor)
    const stopShowing = latest.current.onShown?.(shown)
    return () => {
      destroy()
      stopShowing?.()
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

function transactionTo(wanted: Node, state: EditorState): Transaction {
  try {
    const { tr } = state
    replaceChanges(tr, wanted)
    return tr
  } catch (error) {
    // An old text on the screen would be worse than a caret that has moved.
    console.error('[editor] replaces the whole page:', error)
    return state.tr.replaceWith(0, state.doc.content.size, wanted.content)
  }
}
