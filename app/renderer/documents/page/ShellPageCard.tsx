// A page in a tab of a topic: its title, its text to edit, and what refers to it.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { OutputCitationsList } from '../../editor/OutputCitationsList.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { EmptyState } from '../../ui/index.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { untitledOutputName } from '../../wiki/topics/topicOutputs.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import { DocCardFrame, type OutlineSwitch } from './DocCardFrame.tsx'
import { CollapsibleOutline } from './DocOutline.tsx'
import { PageDocumentBody, useReviewNotes } from './PageDocumentBody.tsx'
import type { PagePeekPaneProps } from './PagePeekPane.tsx'
import { PageTitleField } from './PageTitleField.tsx'
import { ShellPageHead } from './ShellPageHead.tsx'
import { usePageDocument } from './usePageDocument.ts'
import { useSharedPage } from './useSharedPage.tsx'
import { useShownEntry } from './useShownEntry.ts'

export interface ShellPageCardProps extends PagePeekPaneProps {
  index: WikiIndex
  /** The tab is the one that its pane shows. */
  active: boolean
  /** Opens the source of an excerpt. */
  onOpenSource?: ((bookId: string) => void) | undefined
  /** Opens a source in which a concept or entity occurs. */
  onOpenMaterial(bookId: string): void
  onOpenTopic(rel: string): void
  /** The topic that citations from this page belong to. */
  topicRel?: string | undefined
  /** `startEditing` and `focusTitle` are requests of the tab; `onStartedEditing` says that they were carried out. */
  startEditing?: boolean | undefined
  focusTitle?: boolean | undefined
  onStartedEditing?: (() => void) | undefined
  /** Returns the new path, or null after telling the user why there is none. */
  onRenameOutput?: ((rel: string, title: string, flush: () => Promise<boolean>) => Promise<string | null>) | undefined
  /** Only a summary shows its outline. */
  outline?: OutlineSwitch | undefined
}

export function ShellPageCard(props: ShellPageCardProps) {
  const { rel, index, active, startEditing, focusTitle, outline, onOpenPeek, onRenameOutput } = props
  const { t } = useTranslation('page')
  const page = usePageDocument(rel)
  const notes = useReviewNotes(page)
  const [isRenaming, setIsRenaming] = useState(false)
  const entry = useShownEntry(props.page, page, isRenaming)
  /** The page whose editor is to get the caret, as soon as the card shows it. */
  const [caretRel, setCaretRel] = useState<string | null>(null)
  const [body, setBody] = useState<HTMLElement | null>(null)
  const scrollRef = useRef<HTMLElement | null>(null)
  const titleRef = useRef<HTMLInputElement>(null)

  const isSummary = entry?.type === 'output'
  const shared = useSharedPage({
    page,
    index,
    saveFailed: t('docCard.saveFailedRetryDone'),
    onOpenTopic: props.onOpenTopic,
    onOpenSource: props.onOpenMaterial,
  })
  const isEditable = shared.isShared ? shared.editing : !props.readOnly
  const isTitleEditable = isEditable && !page.loading && page.error === null

  const stopSharedEditing = useEffectEvent(() => {
    shared.setEditing(false)
    void page.flush()
  })
  useEffect(() => {
    if (!active && shared.editing) stopSharedEditing()
  }, [active, shared.editing])

  const carryOutRequests = useEffectEvent(() => {
    if (startEditing) {
      shared.setEditing(shared.isShared)
      setCaretRel(rel)
    }
    if (focusTitle) {
      titleRef.current?.focus()
      titleRef.current?.select()
    }
    props.onStartedEditing?.()
  })
  // The tab's requests wait until the page is loaded: before that, the title would take no keys.
  const hasRequest = Boolean((startEditing || focusTitle) && entry && !page.loading)
  useEffect(() => {
    if (hasRequest) carryOutRequests()
  }, [hasRequest])

  async function commitTitle(typed: string | null, byEnter: boolean): Promise<void> {
    if (!onRenameOutput || isRenaming || !isTitleEditable) return
    // The user writes on while the file is renamed, and the caret follows the page to its new path.
    if (byEnter) setCaretRel(rel)
    if (typed === null) return
    setIsRenaming(true)
    // The rename tells the user of its own failures.
    await onRenameOutput(rel, typed, page.flush).catch(() => null)
    setIsRenaming(false)
  }

  const titleField = isSummary && onRenameOutput && (
    <PageTitleField
      ref={titleRef}
      placeholder={untitledOutputName()}
      title={titleOfRel(rel)}
      disabled={isRenaming}
      readOnly={!isTitleEditable}
      onCommit={commitTitle}
      className="w-[calc(100%+12px)]"
    />
  )
  const outlineColumn = isSummary &&
    outline && {
      open: outline.open,
      content: <CollapsibleOutline body={body} scrollRef={scrollRef} {...outline} />,
    }
  return (
    <DocCardFrame
      scrollRef={scrollRef}
      onFocusIn={props.onFocusIn}
      outline={outlineColumn || null}
      wide={notes.areShown}
    >
      {entry ? (
        <>
          <ShellPageHead
            entry={entry}
            titleField={titleField}
            saveState={page.saveState}
            onOpenSource={props.onOpenSource}
            onOpenTopic={props.onOpenTopic}
          />
          {shared.banner}
          <PageDocumentBody
            page={page}
            notes={notes}
            names={props.names}
            readOnly={!isEditable}
            onOpenPage={onOpenPeek}
            onOpenBook={props.onOpenBook}
            getTopicRel={() => props.topicRel}
            locate={props.locate}
            onLocated={props.onLocated}
            focusEnd={caretRel === rel}
            onFocusedEnd={() => setCaretRel(null)}
            bodyRef={setBody}
            className={shared.textClass}
          />
          <div className="mt-6 empty:hidden">
            <OutputCitationsList page={entry} index={index} onOpenPage={onOpenPeek} />
          </div>
          {shared.sources}
        </>
      ) : (
        <EmptyState title={t('peek.missing')} />
      )}
    </DocCardFrame>
  )
}
