// The editor's half of a cite session: it asks for the source, takes the passages at its caret, and ends the session
// when it goes.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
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

/**
 * Puts the block behind the selection, which stays, and the caret into an empty paragraph below it: the user's next
 * words belong neither to the block nor to what follows it. Returns where its top-level block starts.
 */
export function insertCitedBlock(view: EditorView, block: EditorNode): number | null {
  const { schema, selection, tr } = view.state
  const { $to } = selection
  const node = schema.nodeFromJSON(block)
  const beside = placeBeside($to, node)
  if (beside === null) tr.replaceRange($to.pos, $to.pos, new Slice(Fragment.from(node), 0, 0))
  else tr.insert(beside, node)

  let position: number | null = null
  tr.mapping.maps.at(-1)?.forEach((_oldStart, _oldEnd, from, to) => {
    tr.doc.nodesBetween(from, to, (found, at) => {
      if (!found.eq(node)) return position === null
      position = tr.doc.resolve(at + 1).before(1)
      return false
    })
  })
  if (position !== null) {
    const after = position + (tr.doc.nodeAt(position)?.nodeSize ?? 0)
    const below = tr.doc.nodeAt(after)
    const isFree = below?.type.name === 'paragraph' && below.childCount === 0
    if (!isFree) tr.insert(after, schema.node('paragraph'))
    tr.setSelection(Selection.near(tr.doc.resolve(after)))
  }
  view.dispatch(tr.scrollIntoView())
  return position
}

/**
 * Returns the place outside a table, whose cells hold no blocks in the file, and outside a text when the caret is at one
 * of its ends: splitting a heading there would leave an empty one.
 */
function placeBeside(caret: ResolvedPos, node: Node): number | null {
  for (let depth = 1; depth <= caret.depth; depth++)
    if (caret.node(depth).type.name === 'table') return caret.after(depth)
  const { parent, parentOffset } = caret
  if (caret.depth === 0 || parent.childCount === 0) return null
  const isAtStart = parentOffset === 0
  if (!isAtStart && parentOffset < parent.content.size) return null
  const index = caret.index(-1) + (isAtStart ? 0 : 1)
  if (!caret.node(-1).canReplaceWith(index, index, node.type)) return null
  return isAtStart ? caret.before() : caret.after()
}
