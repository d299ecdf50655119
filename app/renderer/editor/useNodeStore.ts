// Keeps the context of the node views in step with the editor's props.

import { useLayoutEffect, useState } from 'react'
import type { LatestProps, WikiEditorProps } from './editorProps.ts'
import { createWikiNodeStore, EMPTY_NODE_CONTEXT, type WikiNodeStore } from './nodes/nodeContext.ts'

export function useNodeStore(props: WikiEditorProps, latest: LatestProps): WikiNodeStore {
  const [store] = useState(() => createWikiNodeStore())
  const { names = EMPTY_NODE_CONTEXT.names, rel, fromType } = props
  const books = props.library?.books
  const opensBooks = props.onOpenBook !== undefined

  // A page view may make its handlers anew at every drawing: the views reach them through `latest` and notice nothing.
  useLayoutEffect(() => {
    store.setState({
      names,
      rel,
      fromType,
      books,
      onOpenPage: (...args) => latest.current.onOpenPage?.(...args),
      onOpenBook: opensBooks ? (...args) => latest.current.onOpenBook?.(...args) : undefined,
    })
  }, [store, latest, names, rel, fromType, books, opensBooks])
  return store
}
