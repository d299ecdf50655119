// The page editor, bound to a page's document. It stays the same while the page is changed elsewhere or renamed.

import { useEffect } from 'react'
import type { WikiEditorProps } from '../../editor/editorProps.ts'
import { WikiEditor } from '../../editor/WikiEditor.tsx'
import type { PageDocument } from './usePageDocument.ts'

type Bound = 'rel' | 'body' | 'onChange' | 'document' | 'onDocumentChange' | 'onSuggestingChange' | 'onShown'

export interface PageEditorProps extends Omit<WikiEditorProps, Bound> {
  page: PageDocument
}

/** Mount it only once the page is loaded. */
export function PageEditor({ page, ...props }: PageEditorProps) {
  const { setSuggesting } = page
  // A suggestion menu that disappears with its editor must not leave the autosave paused.
  useEffect(() => () => setSuggesting(false), [setSuggesting])
  return (
    <WikiEditor
      key={page.key}
      fromType={page.pageType ?? undefined}
      kind={page.pageType === 'output' ? 'output' : 'wiki'}
      {...props}
      rel={page.rel}
      body={page.draft}
      onChange={page.setDraft}
      document={page.document}
      onDocumentChange={page.setDocument}
      onSuggestingChange={page.setSuggesting}
      onShown={page.showIn}
    />
  )
}
