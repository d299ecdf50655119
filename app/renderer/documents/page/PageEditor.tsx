// The page editor, bound to a page's document. When the page is reloaded or renamed, the editor is rebuilt and the
// user stays where they were.

import { useEffect, useImperativeHandle, useMemo, useRef } from 'react'
import type { EditorPlace } from '../../editor/editorPlace.ts'
import type { WikiEditorHandle, WikiEditorProps } from '../../editor/editorProps.ts'
import { WikiEditor } from '../../editor/WikiEditor.tsx'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { PageDocument } from './usePageDocument.ts'

type Bound = 'rel' | 'body' | 'onChange' | 'document' | 'onDocumentChange' | 'onSuggestingChange' | 'place'

export interface PageEditorProps extends Omit<WikiEditorProps, Bound> {
  page: PageDocument
}

/** Left by the editor of a page that has just got a new path, for the editor of that path. */
let movedPlace: { rel: string; readPlace(): EditorPlace | null | undefined } | null = null

/** Mount it only once the page is loaded. */
export function PageEditor(props: PageEditorProps) {
  return <ReloadingEditor key={props.page.rel} {...props} />
}

function ReloadingEditor({ page, editorRef, ...props }: PageEditorProps) {
  const { rel, setSuggesting } = page
  const editor = useRef<WikiEditorHandle>(null)
  useImperativeHandle(editorRef, () => ({
    insertWikiLink: (target, alias) => editor.current?.insertWikiLink(target, alias),
    readPlace: () => editor.current?.readPlace() ?? null,
  }))
  // Read while rendering, the last moment at which the old editor is still there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key is the occasion, not an input
  const place = useMemo(
    () => editor.current?.readPlace() ?? (movedPlace?.rel === rel ? movedPlace.readPlace() : null),
    [page.editorKey],
  )
  useEffect(() => {
    if (movedPlace?.rel === rel) movedPlace = null
    return useWikiStore.subscribe(({ lastRelMoves }, before) => {
      const move = lastRelMoves !== before.lastRelMoves && lastRelMoves?.moves.find(({ from }) => from === rel)
      if (!move) return
      // The user may type on until the new editor is made.
      const placeNow = editor.current?.readPlace()
      movedPlace = { rel: move.to, readPlace: () => editor.current?.readPlace() ?? placeNow }
    })
  }, [rel])
  // A menu that goes with its editor must not leave the autosave paused.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => () => setSuggesting(false), [setSuggesting, page.editorKey])
  return (
    <WikiEditor
      key={page.editorKey}
      fromType={page.pageType ?? undefined}
      kind={page.pageType === 'output' ? 'output' : 'wiki'}
      {...props}
      rel={rel}
      body={page.draft}
      onChange={page.setDraft}
      document={page.document}
      onDocumentChange={page.setDocument}
      onSuggestingChange={page.setSuggesting}
      editorRef={editor}
      place={place}
    />
  )
}
