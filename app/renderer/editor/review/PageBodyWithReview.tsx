// The body of every page view. While the assistant's changes are pending it reviews them: inside the page's editor
// where there is one, otherwise block by block.

import { cloneElement, type ReactElement, type ReactNode, useMemo } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import { hasTooManyMarks } from '../../widgets/tooManyMarks.ts'
import { parseNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import type { ReviewChange } from '../../wiki/review/blockChanges.ts'
import { type BlockKind, splitBlocks } from '../../wiki/review/pageBlocks.ts'
import { blocksToPageText, tryPageBlocks } from '../../wiki/review/pageTextBlocks.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiEditorProps } from '../editorProps.ts'
import { WikiEditor } from '../WikiEditor.tsx'
import { documentOfSide } from './changeGist.ts'
import type { LiveReview } from './liveReview.ts'
import { WikiMarkdownPreview } from './preview/WikiMarkdownPreview.tsx'
import { ReviewBody } from './ReviewBody.tsx'
import type { ReviewMark } from './reviewDecorations.ts'

type PageLinks = Pick<WikiEditorProps, 'rel' | 'names' | 'fromType' | 'onOpenPage' | 'onOpenBook'>

export interface PageBodyWithReviewProps extends PageLinks, Pick<WikiEditorProps, 'locate' | 'onLocated'> {
  /** The whole text of the page, as it is stored. */
  content: string
  /** The page's markdown without the frontmatter. */
  body: string
  /** A `WikiEditor`, or a component that passes `liveReview` on to one. Without it the page is read-only. */
  editor?: ReactElement<Pick<WikiEditorProps, 'liveReview'>> | null | undefined
  /** The changes to review; none while the notes are hidden. */
  changes: readonly ReviewChange[]
  busy: boolean
  onAccept(changeId: string): void
  onRevert(changeId: string): void
  onAcceptAll?: (() => void) | undefined
  onRevertAll?: (() => void) | undefined
  onCollapse?: (() => void) | undefined
  /** The review inside the editor needs this and `onAcceptSnapshot`. */
  snapshot?: string | null | undefined
  onAcceptSnapshot?: ((text: string) => void) | undefined
  /** Draws the unchanged blocks of a block-by-block review with the editor too. */
  blockEditor?: boolean
}

const MODULE_FENCE_RE = /^\s*(?:`{3,}|~{3,})quillmere-module\b/

export function PageBodyWithReview(props: PageBodyWithReviewProps) {
  const { editor, changes } = props
  const liveReview = useLiveReviewOf(props)
  // The editor has the same place in the tree with and without a review, so that it is not mounted anew.
  if (editor && liveReview) return cloneElement(editor, { liveReview })
  if (changes.length > 0) return <StaticReview {...props} />
  return editor ?? <ReadOnlyPage {...props} />
}

function useLiveReviewOf(props: PageBodyWithReviewProps): LiveReview | null {
  const { content, rel, busy, snapshot: snapshotText, onAcceptSnapshot, onAcceptAll, onCollapse } = props
  const isLive = Boolean(props.editor && onAcceptSnapshot) && props.changes.length > 0
  const config = useMemo(() => {
    if (!isLive || snapshotText == null) return null
    const [base, snapshot] = [tryPageBlocks(content, rel), tryPageBlocks(snapshotText, rel)]
    return base && snapshot && { base, snapshot }
  }, [isLive, content, snapshotText, rel])
  if (!config) return null
  return {
    ...config,
    busy,
    onAccept: (blocks, done) => onAcceptSnapshot?.(done ? content : blocksToPageText(blocks, content, rel)),
    save: () => saveOpenPages(useWikiStore.getState().root ?? '', [rel]),
    onAcceptAll,
    onCollapse,
  }
}

function ReadOnlyPage(props: PageBodyWithReviewProps) {
  const { content, body, rel } = props
  const document = useMemo(() => parseNativeTopicDoc(content)?.doc, [content])
  // An editor reads its text only once, so another text needs another editor.
  return <WikiEditor key={`${rel}\0${content}`} readOnly body={body} document={document} {...linksOf(props)} />
}

function StaticReview(props: PageBodyWithReviewProps) {
  const { content, changes, busy, onAccept, onRevert, onAcceptAll, onRevertAll, onCollapse, blockEditor } = props
  const { locate, onLocated } = props
  const { t } = useTranslation('editor')
  const { blocks } = useMemo(() => splitBlocks(content), [content])

  function renderBlock(text: string, kind: BlockKind, mark: ReviewMark | undefined, isCited: boolean): ReactNode {
    if (kind === 'frontmatter') return null
    const needsEditor =
      kind === 'node' || blockEditor || mark || isCited || MODULE_FENCE_RE.test(text) || hasTooManyMarks(text)
    if (!needsEditor) return <WikiMarkdownPreview body={text} {...linksOf(props)} />
    const source = kind === 'node' ? { document: documentOfSide(text, true) } : { body: text }
    const request = isCited && { locate, onLocated }
    return (
      <WikiEditor readOnly fragment citable={false} reviewMark={mark} {...source} {...request} {...linksOf(props)} />
    )
  }

  function noteCopy(): void {
    if (window.getSelection()?.toString().trim()) toast(t('review.citeBlocked'), { duration: 2500 })
  }

  return (
    <ReviewBody
      blocks={blocks}
      changes={changes}
      busy={busy}
      onAccept={onAccept}
      onRevert={onRevert}
      onAcceptAll={onAcceptAll}
      onRevertAll={onRevertAll}
      onCollapse={onCollapse}
      renderBlock={renderBlock}
      locate={locate}
      onLocated={onLocated}
      onCopy={noteCopy}
      showNoteLabel={t('review.showNote')}
    />
  )
}

function linksOf({ rel, names, fromType, onOpenPage, onOpenBook }: PageLinks): PageLinks {
  return { rel, names, fromType, onOpenPage, onOpenBook }
}
