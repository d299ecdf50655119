// A citation of one paragraph of a page: a numbered chip, with a popover that quotes the paragraph as it is now.

import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { i18n } from '../../i18n/index.ts'
import { Button, cn } from '../../ui/index.ts'
import { blockTextOf, nodeText } from '../../wiki/format/blockIds.ts'
import { resolveWikiLink } from '../../wiki/links.ts'
import { pageTypeDotClass } from '../../wiki/pages/pageTypeStyles.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { ChipPopover, CitationChip } from './CitationChip.tsx'
import { CitationNumber } from './CitationNumber.tsx'
import { useWikiNodeContext, useWikiNodeStore } from './nodeContext.ts'
import { readPageTextCached } from './pageTextCache.ts'
import { findUnsavedBlock } from './unsavedBlock.ts'
import { useHoverPopover } from './useHoverPopover.ts'

/**
 * The link is resolved at all times, but the paragraph is read only once the popover opens. Until
 * then a chip whose block was deleted looks like any other, while a missing page mutes it at once.
 */
export function BlockCitationView({ node, editor, deleteNode }: ReactNodeViewProps) {
  const { target, blockId } = node.attrs
  const store = useWikiNodeStore()
  // The selector makes a new object on each call. The shallow comparison keeps the old one while
  // `rel`, `title` and `type` are equal, so unrelated store changes do not render the chip again.
  const page = useWikiNodeContext(
    useShallow(({ names, fromType }) => {
      const entry = resolveWikiLink(names, target, fromType)
      return entry && { rel: entry.rel, title: entry.title, type: entry.type }
    }),
  )
  const popover = useHoverPopover()
  // A closed popover passes undefined, which starts no read but keeps the last result. Reopening
  // starts another read, because `rel` changes from undefined back to the path.
  const blockText = useBlockText(popover.open ? page?.rel : undefined, blockId)

  // The missing page is tested first, since without one `blockText` says nothing about the block.
  // After that, null means deleted and undefined means still loading.
  function notice(): string {
    if (!page) return i18n.t('editor:link.sourcePageMissing')
    return i18n.t(blockText === null ? 'editor:link.sourceBlockDeleted' : 'editor:common.loading')
  }
  // Text from an earlier read can outlast its page, so `page` is required too. Otherwise the old
  // quotation would hide the notice.
  const quotation = page && blockText

  return (
    <NodeViewWrapper as="span">
      <CitationChip
        ref={popover.triggerRef}
        title={page ? undefined : notice()}
        aria-expanded={popover.open}
        muted={!page || blockText === null}
        onClick={() => popover.setOpen(true)}
        {...popover.hoverProps}
      >
        <CitationNumber editor={editor} series="block" />
      </CitationChip>
      {popover.open && (
        <ChipPopover popover={popover} className="w-70 gap-2">
          <p className="flex min-w-0 items-center gap-2 font-medium font-serif text-title">
            {page && <span className={pageTypeDotClass(page.type)} />}
            <span className="truncate">{page?.title ?? target}</span>
          </p>
          <div className="rounded-control bg-wash px-2.5 py-2">
            <p className={cn('line-clamp-3 whitespace-pre-line', quotation ? 'font-read text-ink-2' : 'text-ink-3')}>
              {quotation || notice()}
            </p>
          </div>
          <div className="flex gap-1.5 empty:hidden">
            {page && (
              <Button
                variant="outline"
                size="sm"
                onClick={() => {
                  popover.close()
                  // The callback is taken from the store at the click, so the chip need not
                  // subscribe to it.
                  store.getState().onOpenPage(page.rel, { blockId })
                }}
              >
                {i18n.t('editor:link.openSource')}
              </Button>
            )}
            {editor.isEditable && (
              <Button variant="ghost" size="sm" onClick={deleteNode}>
                {i18n.t('editor:link.removeCitation')}
              </Button>
            )}
          </div>
        </ChipPopover>
      )}
    </NodeViewWrapper>
  )
}

/**
 * Returns the cited block's text: undefined until it has been read, null when the block is gone. Reads it whenever
 * `rel` is given.
 */
function useBlockText(rel: string | undefined, blockId: string): string | null | undefined {
  const [text, setText] = useState<string | null>()
  useEffect(() => {
    const { root } = useWikiStore.getState()
    if (!rel || !root) return
    // An empty result counts as not found: it falls through to the unsaved block and then to null,
    // so an empty string is never stored. A failed read ends as null too.
    readPageTextCached(root, rel)
      .then((pageText) => blockTextOf(pageText, blockId) || unsavedText(rel, blockId) || null)
      .then(setText, () => setText(null))
  }, [rel, blockId])
  return text
}

/**
 * Covers a block that the page text just read does not contain. A block with only blanks gives an
 * empty string, which the caller turns into null.
 */
function unsavedText(rel: string, blockId: string): string | null {
  const block = findUnsavedBlock(rel, blockId)
  return block && nodeText(block.toJSON()).trim()
}
