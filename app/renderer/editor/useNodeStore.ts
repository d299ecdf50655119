// Keeps the context of the node views in step with the editor's props.

import { useLayoutEffect, useState } from 'react'
import type { LatestProps, WikiEditorProps } from './editorProps.ts'
import {
  createWikiNodeStore,
  EMPTY_NODE_CONTEXT,
  type WikiNodeContext,
  type WikiNodeStore,
} from './nodes/nodeContext.ts'

export function useNodeStore(props: WikiEditorProps, latest: LatestProps): WikiNodeStore {
  const [store] = useState(() => createWikiNodeStore())
  const { names = EMPTY_NODE_CONTEXT.names, rel, fromType } = props
  const opensBooks = props.onOpenBook !== undefined

  // A page view may make its handlers anew at every drawing: the views reach them through these and notice nothing.
  const [openers] = useState<Pick<WikiNodeContext, 'onOpenPage' | 'onOpenBook'>>(() => ({
    onOpenPage: (...args) => latest.current.onOpenPage?.(...args),
    onOpenBook: (...args) => latest.current.onOpenBook?.(...args),
  }))

  useLayoutEffect(() => {
    store.setState({
      names,
      rel,
      fromType,
      onOpenPage: openers.onOpenPage,
      onOpenBook: opensBooks ? openers.onOpenBook : undefined,
    })
  }, [store, openers, names, rel, fromType, opensBooks])
  return store
}
