// The one rich-text component through which every wiki page is shown and edited. It only passes things on:
// whatever is costly lives in the editor instance or in a component of its own.

import type { Editor } from '@tiptap/core'
import { EditorContent } from '@tiptap/react'
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { isAgentAvailable } from '../platform/index.ts'
import { cn } from '../ui/cn.ts'
import { useElementWidth } from '../widgets/useElementWidth.ts'
import { CiteSessionStarter } from './cite/CiteSessionStarter.tsx'
import { citationHandlers } from './cite/citationClipboard.ts'
import { EditorSelectionBar } from './cite/EditorSelectionBar.tsx'
import { LinkHoverTooltip } from './cite/LinkHoverTooltip.tsx'
import { registerOpenEditor } from './cite/openEditors.ts'
import { useCiteAction } from './cite/useCiteAction.tsx'
import { editorExtensions } from './editorExtensions.ts'
import { askAiAboutPage } from './editorLibrary.ts'
import type { LatestProps, WikiEditorProps } from './editorProps.ts'
import { HoverHint } from './HoverHint.tsx'
import { insertWikiLink } from './insertWikiLink.ts'
import { useLocateBlock } from './locateBlock.ts'
import { EditorBubbleMenu, MediaBubbleMenu, selectedText } from './menus/BubbleMenus.tsx'
import { WikiNodeContextProvider } from './nodes/nodeContext.ts'
import { pageLinkHint } from './nodes/PageLinkView.ts'
import { pastedForm } from './pastedForm.ts'
import { LiveReviewBar, ReviewMarginNotes } from './review/ReviewMarginNotes.tsx'
import { hasRoomForNotes, liveReviewColumnStyle } from './review/reviewLayout.ts'
import { clickBesideBlock, placeCaretAtEnd } from './tables/blockCaret.ts'
import { TableControls } from './tables/TableControls.tsx'
import { useNodeStore } from './useNodeStore.ts'
import { usePageEditor } from './usePageEditor.ts'
import './pageText.css'
import './editing.css'

/**
 * Holds what the parts around the text share: the newest props, the two elements, and whether a
 * menu is open. The editor and the column must both exist before `EditorParts` is rendered, so the
 * hooks in there can count on them.
 */
export function WikiEditor(props: WikiEditorProps) {
  const { readOnly = false, liveReview } = props
  const latest = useRef(props)
  // Without a dependency list this runs after every render. Callbacks that were built once with
  // the editor read `latest.current`, and would otherwise keep calling the props of the first
  // render.
  useLayoutEffect(() => {
    latest.current = props
  })
  // State and not a ref, because the width can be measured only after a render in which the
  // element is known.
  const [outer, setOuter] = useState<HTMLDivElement | null>(null)
  // Outside a live review no element is passed, so the width is not followed where nothing depends
  // on it.
  const hasSideNotes = hasRoomForNotes(useElementWidth(liveReview ? outer : null))
  const [column, setColumn] = useState<HTMLDivElement | null>(null)
  // This and `isPickingSource` both keep the bubble menu away, so that it does not cover a list
  // that is open at the caret.
  const [isSuggesting, setSuggesting] = useState(false)
  const [isPickingSource, setPickingSource] = useState(false)
  const nodeStore = useNodeStore(props, latest)

  const editor = usePageEditor({
    latest,
    nodeStore,
    readOnly,
    // The extensions and handlers get the ref and the state setters, which stay the same between
    // renders. Values taken from `props` here would be fixed at the time of the set-up.
    setUp: () => ({
      extensions: editorExtensions(latest, {
        onSuggestingChange(isOpen) {
          // The state here hides the bubble menu; the owner of the editor is told separately,
          // through whichever callback it passed last.
          setSuggesting(isOpen)
          latest.current.onSuggestingChange?.(isOpen)
        },
        openCitePicker: () => setPickingSource(true),
      }),
      editorProps: { ...citationHandlers(latest), ...pastedForm },
    }),
  })

  return (
    <div
      ref={setOuter}
      data-slot="wiki-editor"
      className={cn(
        !readOnly && 'h-full overflow-y-auto px-6 py-5',
        liveReview && hasSideNotes && !readOnly && 'pr-10',
      )}
    >
      {editor && liveReview && !hasSideNotes && <LiveReviewBar editor={editor} live={liveReview} />}
      {/* This column also holds whatever floats over the text. */}
      <div
        ref={setColumn}
        className="relative mx-auto max-w-180"
        style={liveReview && liveReviewColumnStyle(hasSideNotes)}
      >
        <WikiNodeContextProvider value={nodeStore}>
          {editor && column && (
            <EditorParts
              editor={editor}
              column={column}
              props={props}
              latest={latest}
              hasSideNotes={hasSideNotes}
              isMenuOpen={isSuggesting || isPickingSource}
            />
          )}
        </WikiNodeContextProvider>
        {editor && (
          <CiteSessionStarter
            editor={editor}
            page={props}
            isPicking={isPickingSource}
            onPickerClosed={() => setPickingSource(false)}
          />
        )}
      </div>
    </div>
  )
}

interface EditorPartsProps {
  editor: Editor
  column: HTMLElement
  props: WikiEditorProps
  /**
   * For callbacks that run after the render, such as the timer below; what is drawn comes from
   * `props`.
   */
  latest: LatestProps
  isMenuOpen: boolean
  hasSideNotes: boolean
}

/** The text, and everything else that needs the editor. */
function EditorParts({ editor, column, props, latest, isMenuOpen, hasSideNotes }: EditorPartsProps) {
  const { rel, readOnly = false, focusEnd = false } = props
  useLocateBlock(editor, props.locate, props.onLocated)
  // The handle is made again only for another editor, so the owner can keep it over ordinary
  // renders.
  useImperativeHandle(
    props.editorRef,
    () => ({
      insertWikiLink: (target, alias) => insertWikiLink(editor, target, alias),
    }),
    [editor],
  )

  useLayoutEffect(() => {
    // A read-only page never takes the caret, and a destroyed editor has no view to send a
    // transaction to.
    if (!focusEnd || readOnly || editor.isDestroyed) return
    // The selection is set at once: the editor's own command waits for the next frame, and keys typed until then would
    // go nowhere.
    editor.view.dispatch(placeCaretAtEnd(editor.state.tr).scrollIntoView())
    editor.view.focus()
    // Runs after the current task, when a closing menu may have taken the focus back.
    // `onFocusedEnd` therefore comes last, once the focus has settled.
    const timer = setTimeout(() => {
      if (editor.isDestroyed) return
      // The editor gets the focus only if it lost it, as to a menu that closes. If it has the focus, the user may be
      // composing a word, which must not be disturbed.
      if (!editor.view.hasFocus()) editor.commands.focus()
      latest.current.onFocusedEnd?.()
    })
    // If the editor or one of the flags changes first, the pending call is dropped, and
    // `onFocusedEnd` is not called for a request that is over.
    return () => clearTimeout(timer)
  }, [editor, focusEnd, readOnly, latest])

  // What `registerOpenEditor` returns serves as the clean-up. When `rel` changes, the editor is
  // taken off the old path before it is listed under the new one; in read-only mode it is not
  // listed.
  useEffect(() => (readOnly ? undefined : registerOpenEditor(rel, editor)), [editor, rel, readOnly])

  useEffect(() => {
    if (readOnly) return
    const onMouseDown = (event: MouseEvent) => clickBesideBlock(editor, event)
    // The listener is on the window because a click beside a block may land outside the editor's
    // own element.
    window.addEventListener('mousedown', onMouseDown)
    return () => window.removeEventListener('mousedown', onMouseDown)
  }, [editor, readOnly])

  // `citeMenu` is null while no cite menu is open. Both selection bars check it and step aside for
  // the menu.
  const { cite, menu: citeMenu } = useCiteAction(editor, column, props)
  // The selection and the props are read when the button is pressed, not when it is drawn. Without
  // an agent this is undefined, and on a read-only page that also cannot cite, the selection bar
  // is left out.
  const askAi = isAgentAvailable() ? () => askAiAboutPage(selectedText(editor.state), latest.current) : undefined

  return (
    <>
      {!readOnly && (
        <EditorBubbleMenu editor={editor} suppressed={isMenuOpen || citeMenu !== null} onCite={cite} onAskAi={askAi} />
      )}
      {!readOnly && <MediaBubbleMenu editor={editor} />}
      <EditorContent editor={editor} />
      <HoverHint container={column} hintAt={pageLinkHint} />
      {props.liveReview && (
        <ReviewMarginNotes editor={editor} column={column} side={hasSideNotes} live={props.liveReview} />
      )}
      <LinkHoverTooltip container={column} />
      {!readOnly && <TableControls editor={editor} container={column} />}
      {readOnly && (cite || askAi) && (
        <EditorSelectionBar
          editor={editor}
          container={column}
          hidden={citeMenu !== null}
          onCite={cite}
          onAskAi={askAi}
        />
      )}
      {citeMenu}
    </>
  )
}
