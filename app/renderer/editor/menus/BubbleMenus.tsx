// The bars that float over a selection in an editable page: one for text, one for a picture or a formula.

import { type Editor, isTextSelection } from '@tiptap/core'
import { AllSelection, type EditorState, NodeSelection } from '@tiptap/pm/state'
import { useEditorState } from '@tiptap/react'
import { BubbleMenu, type BubbleMenuProps } from '@tiptap/react/menus'
import { Bold, Italic, Link, Quote, Trash2 } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useCallback } from 'react'
import { AskAiOrbIcon } from '../../assistant/AskAiOrbIcon.tsx'
import { i18n } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import { deleteWithUndo } from '../undoableDeletion.ts'
import { Toolbar, ToolbarButton, ToolbarRule } from './Toolbar.tsx'
import { LINK_TRIGGER } from './wikiLinkSuggestion.ts'

const MEDIA_KINDS: Readonly<Record<string, 'image' | 'math'>> = {
  image: 'image',
  mathInline: 'math',
  mathBlock: 'math',
}
const PLACEMENT: BubbleMenuProps['options'] = { placement: 'top', offset: 8, shift: { padding: 8 } }
/**
 * The time for which the selection has to stay the same before the bar appears, so that it does not show during a drag.
 */
const SETTLE_MS = 150

interface EditorBubbleMenuProps {
  editor: Editor
  /** True while another menu is open. */
  suppressed: boolean
  onCite?(): void
  onAskAi?(): void
}

export function EditorBubbleMenu({ editor, suppressed, onCite, onAskAi }: EditorBubbleMenuProps) {
  return (
    <SelectionBubble editor={editor} pluginKey="textBubbleMenu" showsFor={hasSelectedText}>
      {!suppressed && <TextButtons editor={editor} onCite={onCite} onAskAi={onAskAi} />}
    </SelectionBubble>
  )
}

/** Gives the menu above selected words the focus. Does nothing while it is not shown. */
export function focusTextMenu({ state, view }: Editor): void {
  const menu = view.dom.parentElement?.querySelector('.ProseMirror ~ * [role="toolbar"]')
  if (hasSelectedText(state)) menu?.querySelector('button')?.focus()
}

function TextButtons({ editor, onCite, onAskAi }: Omit<EditorBubbleMenuProps, 'suppressed'>) {
  const { bold, italic } = useEditorState({
    editor,
    selector: () => ({ bold: editor.isActive('bold'), italic: editor.isActive('italic') }),
  })
  const chain = () => editor.chain().focus()
  const link = () =>
    chain()
      .command(({ tr }) => Boolean(tr.insertText(LINK_TRIGGER + selectedText(editor.state))))
      .run()

  /** Leads back to the text, where the key then does its work: the user has come here with Tab, and writes on. */
  function returnToText(event: KeyboardEvent): void {
    const { key, shiftKey, target, currentTarget } = event
    const isWayBack = key === 'Tab' && shiftKey && target === currentTarget.querySelector('button')
    if (!isWayBack && !/^(?:\S|Escape|Backspace|Delete|Arrow.*|Home|End)$/u.test(key)) return
    const { view } = editor
    view.focus()
    if (isWayBack || view.someProp('handleKeyDown', (handle) => handle(view, event.nativeEvent))) event.preventDefault()
  }

  return (
    <Toolbar label={i18n.t('editor:selectionBar.label')} onKeyDown={returnToText}>
      {onCite && (
        <>
          <ToolbarButton
            icon={<Quote />}
            label={i18n.t('editor:bubble.cite')}
            className="font-semibold text-ink"
            onClick={onCite}
          />
          <ToolbarRule />
        </>
      )}
      <ToolbarButton
        icon={<Bold />}
        label={i18n.t('editor:bubble.bold')}
        aria-pressed={bold}
        onClick={() => chain().toggleBold().run()}
      />
      <ToolbarButton
        icon={<Italic />}
        label={i18n.t('editor:bubble.italic')}
        aria-pressed={italic}
        onClick={() => chain().toggleItalic().run()}
      />
      <ToolbarButton icon={<Link />} label={i18n.t('editor:bubble.link')} onClick={link} />
      {onAskAi && (
        <>
          <ToolbarRule />
          <ToolbarButton icon={<AskAiOrbIcon size={14} />} label={i18n.t('editor:bubble.ask')} onClick={onAskAi} />
        </>
      )}
    </Toolbar>
  )
}

export function MediaBubbleMenu({ editor }: { editor: Editor }) {
  function remove(): void {
    const kind = selectedMediaKind(editor.state)
    if (kind) deleteWithUndo(editor, i18n.t(`editor:media.deleted.${kind}`), (chain) => chain.deleteSelection())
  }
  return (
    <SelectionBubble editor={editor} pluginKey="mediaBubbleMenu" showsFor={selectedMediaKind}>
      <Toolbar label={i18n.t('editor:selectionBar.label')}>
        <ToolbarButton
          icon={<Trash2 />}
          variant="destructive-ghost"
          label={i18n.t('editor:common.delete')}
          title={i18n.t('editor:media.deleteTitle')}
          onClick={remove}
        />
      </Toolbar>
    </SelectionBubble>
  )
}

interface SelectionBubbleProps {
  editor: Editor
  pluginKey: string
  showsFor(state: EditorState): unknown
  children: ReactNode
}

function SelectionBubble({ editor, pluginKey, showsFor, children }: SelectionBubbleProps) {
  const shouldShow = useCallback<NonNullable<BubbleMenuProps['shouldShow']>>(
    ({ state, view, element }) =>
      Boolean(showsFor(state)) && (view.hasFocus() || element.contains(document.activeElement)),
    [showsFor],
  )
  const { fits, isFocused } = useEditorState({
    editor,
    selector: () => ({ fits: Boolean(showsFor(editor.state)), isFocused: editor.isFocused }),
  })
  return (
    <BubbleMenu
      editor={editor}
      pluginKey={pluginKey}
      shouldShow={shouldShow}
      options={PLACEMENT}
      updateDelay={SETTLE_MS}
      className="z-bar max-w-full outline-none"
    >
      {/* After a click on one of its buttons, the framework no longer hides the bar when the focus leaves. */}
      <div className={cn(!isFocused && 'not-focus-within:pointer-events-none not-focus-within:opacity-0')}>
        {fits && children}
      </div>
    </BubbleMenu>
  )
}

/** Returns the selected text. Blocks are joined by a line break, and an inline node counts as a blank. */
export function selectedText({ doc, selection }: EditorState): string {
  return doc.textBetween(selection.from, selection.to, '\n', ' ')
}

function hasSelectedText({ doc, selection }: EditorState): boolean {
  const isText = isTextSelection(selection) || selection instanceof AllSelection
  return isText && !selection.empty && doc.textBetween(selection.from, selection.to) !== ''
}

function selectedMediaKind({ selection }: EditorState): 'image' | 'math' | undefined {
  return selection instanceof NodeSelection ? MEDIA_KINDS[selection.node.type.name] : undefined
}
