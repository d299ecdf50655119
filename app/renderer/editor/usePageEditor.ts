// Makes the editor instance of one mounted page, reports its changes, and shows those that are made elsewhere.

import { type AnyExtension, Editor, type EditorOptions } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Selection, Transaction } from '@tiptap/pm/state'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import { finishBeforeEnding } from '../platform/ending.ts'
import { diffRuns, equalItems } from '../wiki/review/sequenceDiff.ts'
import type { EditorChange, LatestProps, ShownText } from './editorProps.ts'
import { isModuleStateChange } from './modules/moduleChanges.ts'
import { attachNodeStore, type WikiNodeStore } from './nodes/nodeContext.ts'
import { loadPageContent } from './pageContent.ts'
import { replaceChanges, storedKey } from './replaceChanges.ts'
import { withSteadyLine } from './steadyLine.ts'
import { wordEnd } from './wordEnd.ts'

interface PageEditorOptions {
  latest: LatestProps
  nodeStore: WikiNodeStore
  readOnly: boolean
  /** Returns the editor's extensions and props. Called once, when the editor is made. */
  setUp(): { extensions: AnyExtension[]; editorProps?: EditorOptions['editorProps'] }
}

/** A word that an input method is composing. Its letters belong to the page's text only once it has ended. */
interface UnfinishedWord {
  /** The document as it was last reported, without the word. */
  before: Node
  /** Resolves when the word has ended and was reported. */
  reported: Promise<void>
}

/** Returns the editor, and null only in the first render, which is never painted. No later render makes a new one. */
export function usePageEditor({ latest, nodeStore, readOnly, setUp }: PageEditorOptions): Editor | null {
  const [editor, setEditor] = useState<Editor | null>(null)

  const create = useEffectEvent(() => {
    let content = loadPageContent(latest.current)
    let word: UnfinishedWord | null = null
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
          word ??= beginWord(transaction.before)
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

    function beginWord(before: Node): UnfinishedWord {
      const reported = wordEnd(editor.view.dom).then(() => {
        if (word === begun) reportWord()
      })
      const begun = { before, reported }
      return begun
    }

    function reportWord(): void {
      if (!word) return
      word = null
      report({ isModuleState: false })
    }

    function update(text: Parameters<ShownText['update']>[0]): Promise<void> | null {
      const { view, state, schema } = editor
      const changed = loadPageContent({ ...latest.current, ...text })
      const wanted = schema.nodeFromJSON(changed.initial)
      const shown = word ? withUnfinishedWord(wanted, word.before, state) : wanted
      if (word && (!shown || !view.composing)) return word.reported
      const tr = transactionTo(shown ?? wanted, state)
      if (view.composing && !keepsBlockAt(tr, state.selection)) return word?.reported ?? wordEnd(view.dom)
      if (word) word.before = wanted
      content = changed
      // Any step drops the marks that were switched on for the next key.
      if (state.storedMarks) tr.setStoredMarks(state.storedMarks)
      tr.setMeta('addToHistory', false).setMeta('preventUpdate', true)
      if (tr.docChanged) withSteadyLine(view, () => view.dispatch(tr))
      return null
    }

    function unfinishedWord(): Promise<void> | null {
      return word?.reported ?? (editor.view.composing ? wordEnd(editor.view.dom) : null)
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

/** Returns `wanted` with the block of the word being composed as the screen shows it; null if that block differs. */
function withUnfinishedWord(wanted: Node, before: Node, { doc, selection }: EditorState): Node | null {
  const index = selection.$from.index(0)
  const runs = diffRuns(before.children.map(storedKey), wanted.children.map(storedKey))
  const newIndex = equalItems(runs, before.childCount)[index]
  if (doc.childCount !== before.childCount || newIndex === undefined) return null
  return wanted.copy(wanted.content.replaceChild(newIndex, doc.child(index)))
}

function keepsBlockAt({ mapping, doc }: Transaction, { $from }: Selection): boolean {
  return doc.resolve(mapping.map($from.pos)).node(1) === $from.node(1)
}
