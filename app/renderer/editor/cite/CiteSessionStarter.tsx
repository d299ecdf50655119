// The editor's half of a cite session: it asks for the source, takes the passages at its caret, and ends the session
// when it goes.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { useEffect, useRef } from 'react'
import { flashCitedNode } from '../../widgets/flashCitedNode.ts'
import { resolveWikiLink } from '../../wiki/links.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { citingTopicRel, libraryOf } from '../editorLibrary.ts'
import type { WikiEditorProps } from '../editorProps.ts'
import type { CiteCandidate } from '../menus/linkCandidates.ts'
import { CiteSourcePicker } from './CiteSourcePicker.tsx'
import { useCiteSessionStore } from './citeSession.ts'

interface CiteSessionStarterProps {
  editor: Editor
  page: WikiEditorProps
  isPicking: boolean
  onPickerClosed(): void
}

export function CiteSessionStarter({ editor, page, isPicking, onPickerClosed }: CiteSessionStarterProps) {
  const sessionId = useRef<number>(undefined)

  useEffect(
    () => () => {
      const { session, finish } = useCiteSessionStore.getState()
      if (session && session.id === sessionId.current) finish()
    },
    [],
  )

  function close(): void {
    onPickerClosed()
    editor.commands.focus()
  }

  function start(source: CiteCandidate): void {
    const { rel, names, fromType } = page
    close()
    sessionId.current = useCiteSessionStore.getState().start({
      targetRel: rel,
      targetTitle: (names && resolveWikiLink(names, rel, fromType)?.title) || titleOfRel(rel),
      sourceRel: source.rel,
      insert(block) {
        if (editor.isDestroyed || !editor.isEditable) return false
        const position = insertCitedBlock(editor.view, block)
        if (position !== null) flashCitedNode(editor.view.nodeDOM(position))
        return true
      },
    })
  }

  if (!isPicking) return null
  return (
    <CiteSourcePicker
      {...libraryOf(page)}
      currentRel={page.rel}
      topicRel={citingTopicRel(page)}
      onCancel={close}
      onPick={start}
    />
  )
}

/** Puts the block in place of the selection, and the caret below it. Answers where its top-level block starts. */
export function insertCitedBlock(view: EditorView, block: EditorNode): number | null {
  const { schema, selection, tr } = view.state
  const node = schema.nodeFromJSON(block)
  tr.replaceSelection(new Slice(Fragment.from(node), 0, 0))

  let position: number | null = null
  tr.doc.nodesBetween(tr.mapping.map(selection.from, -1), tr.mapping.map(selection.to, 1), (found, at) => {
    if (!found.eq(node)) return true
    const inside = tr.doc.resolve(at + 1)
    position = inside.before(1)
    return false
  })
  if (position !== null) {
    const after = position + (tr.doc.nodeAt(position)?.nodeSize ?? 0)
    if (!tr.doc.nodeAt(after)?.isTextblock) tr.insert(after, schema.node('paragraph'))
    tr.setSelection(Selection.near(tr.doc.resolve(after)))
  }
  view.dispatch(tr.scrollIntoView())
  return position
}
