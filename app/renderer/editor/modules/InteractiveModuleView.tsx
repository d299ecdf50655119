// A module in the page editor: the card in which its code is written, or the running module with its toolbar.
import { sourceKey } from '@quillmere/core/wikiModuleFence.ts'
import type { ModuleAttrs } from '@quillmere/core/wikiModuleSpec.ts'
import { NodeViewWrapper, type ReactNodeViewProps, ReactNodeViewRenderer, useEditorState } from '@tiptap/react'
import { useDeferredValue, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import { InteractiveModuleFrame } from './InteractiveModuleFrame.tsx'
import { ModuleCodeCard } from './ModuleCodeCard.tsx'
import { ModuleToolbar } from './ModuleToolbar.tsx'
import { changeModuleAttrs, changeModuleState } from './moduleChanges.ts'
import './modules.css'

/**
 * Shows a module node as a card for its code or as the running module with a toolbar. Both read
 * the node's attributes and send their changes back to the node, which then renders this view
 * again. Which of the two is shown, and whether texts are being edited, is state of this view and
 * is not stored in the node.
 */
export const interactiveModuleNodeView = ReactNodeViewRenderer(InteractiveModuleView, {
  // Computed from the node, so that the stylesheet can place the module: a width of 50 becomes
  // `--module-width: 50%`.
  attrs: ({ node }) => ({ 'data-layout': node.attrs.layout, style: `--module-width: ${node.attrs.width}%` }),
})

function InteractiveModuleView({ node, editor, selected, getPos, deleteNode }: ReactNodeViewProps) {
  const { t } = useTranslation('editor')
  const attrs = node.attrs as ModuleAttrs
  const source = attrs[sourceKey(attrs.format)]
  // Subscribed to, because a switch to read-only changes no attribute of the node.
  const isEditable = useEditorState({ editor, selector: () => editor.isEditable })
  // The source is looked at only on the first render. A blank module that gets its code while the
  // card is open stays in the card until the user shows it.
  const [isCodeEditing, setIsCodeEditing] = useState(() => source.trim() === '')
  const [wantsTextEditing, setWantsTextEditing] = useState(false)
  // The toolbar comes later than the page's text.
  const hasToolbar = useDeferredValue(isEditable, false) && isEditable
  const wrapper = useRef<HTMLElement>(null)
  // The wish outlasts a read-only phase, but has no effect during it.
  const isTextEditing = wantsTextEditing && isEditable

  // The position is asked for at each change, since edits earlier in the page move the node.
  const change = (changed: Partial<ModuleAttrs>) => changeModuleAttrs(editor, getPos(), changed)

  function showRunning(): void {
    setIsCodeEditing(false)
    // The card goes, and with it the focused field. A user who has gone on elsewhere meanwhile keeps the focus there.
    if (wrapper.current?.contains(document.activeElement)) editor.view.focus()
  }

  function deleteModule(): void {
    deleteNode()
    // The focused button is gone with the module, and the user's next key may be the one that undoes the deletion.
    editor.view.focus()
  }

  // A read-only editor shows the frame even while `isCodeEditing` is true, and the card returns
  // when editing is allowed again. The hooks must all stay above this early return.
  if (isCodeEditing && isEditable) {
    return (
      <NodeViewWrapper ref={wrapper}>
        <ModuleCodeCard
          attrs={attrs}
          isSelected={selected}
          onChange={change}
          onShow={showRunning}
          onDelete={deleteModule}
        />
      </NodeViewWrapper>
    )
  }

  // During text editing the outline and the toolbar stay, even when the pointer has left the
  // module.
  const isMarked = selected || isTextEditing
  return (
    <NodeViewWrapper
      className={cn(
        'group/module relative rounded-badge outline-offset-1',
        isMarked ? 'outline-2 outline-primary/40' : isEditable && 'outline-line hover:outline-1',
      )}
    >
      {hasToolbar && (
        <ModuleToolbar
          attrs={attrs}
          staysVisible={isMarked}
          isTextEditing={isTextEditing}
          onChange={change}
          onToggleTextEditing={() => setWantsTextEditing(!isTextEditing)}
          onEditCode={() => {
            // Without this, the module would come back from the card still in text editing.
            setWantsTextEditing(false)
            setIsCodeEditing(true)
          }}
          onDelete={deleteModule}
          getPageText={() => (editor.isDestroyed ? null : editor.view.dom)}
        />
      )}
      {source === '' ? (
        <div className="rounded-menu border border-line-2 border-dashed p-6 text-center font-sans text-ink-3 text-small">
          {t('module.empty')}
        </div>
      ) : (
        <InteractiveModuleFrame
          html={attrs.html}
          code={attrs.code}
          format={attrs.format}
          title={attrs.title}
          state={attrs.state}
          texts={attrs.texts}
          textEditing={isTextEditing}
          onFinishTextEditing={() => setWantsTextEditing(false)}
          onStateChange={isEditable ? (state) => changeModuleState(editor, getPos(), state) : undefined}
          onTextsChange={isEditable ? (texts) => change({ texts }) : undefined}
        />
      )}
    </NodeViewWrapper>
  )
}
