// A formula in the editor: typeset, or as its source in a field after a double click.

import { GapCursor } from '@tiptap/pm/gapcursor'
import { Selection } from '@tiptap/pm/state'
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import katex from 'katex'
import { type KeyboardEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { i18n } from '../../i18n/index.ts'
import { cn, Textarea } from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import 'katex/dist/katex.min.css'

const EDIT_REQUEST_MS = 1000
let editRequestedAt = 0

/** Makes the block formula that is inserted next open for editing. */
export function requestMathEdit(): void {
  editRequestedAt = Date.now()
}

export function consumeMathEditRequest(): boolean {
  const isFresh = Date.now() - editRequestedAt <= EDIT_REQUEST_MS
  editRequestedAt = 0
  return isFresh
}

export function MathView({ node, editor, getPos, updateAttributes, deleteNode }: ReactNodeViewProps) {
  const { isBlock } = node
  const raw: string = node.attrs.raw
  const formula = isBlock ? raw.replace(/^\$\$|\$\$$/g, '').replace(/^\r?\n|\r?\n$/g, '') : raw.replace(/^\$|\$$/g, '')
  const [isEditing, setEditing] = useState(false)

  useLayoutEffect(() => {
    if (isBlock && editor.isEditable && consumeMathEditRequest()) setEditing(true)
  }, [isBlock, editor])

  function save(typed: string): void {
    if (typed === formula || editor.isDestroyed) return
    // Within a line, dollar signs make a formula only around something, and with no blank beside them.
    const inline = typed.replace(/\s*\n\s*/g, ' ').trim()
    if (isBlock) updateAttributes({ raw: `$$\n${typed}\n$$` })
    else if (inline) updateAttributes({ raw: `$${inline}$` })
    else deleteNode()
  }

  /** The formula must not stay selected, or the next key would replace it. */
  function placeCaretAfter(): void {
    const pos = getPos()
    if (pos === undefined) return
    const $after = editor.state.doc.resolve(pos + node.nodeSize)
    const caret = isBlock && !$after.nodeAfter?.isTextblock ? new GapCursor($after) : Selection.near($after)
    editor.view.dispatch(editor.state.tr.setSelection(caret))
  }

  return (
    <NodeViewWrapper as={isBlock ? 'div' : 'span'}>
      {isEditing ? (
        <FormulaField
          formula={formula}
          isBlock={isBlock}
          onDone={(typed, byKey) => {
            setEditing(false)
            if (byKey) placeCaretAfter()
            save(typed)
            if (byKey) editor.view.focus()
          }}
        />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the editor around it takes the keys
        <span
          title={i18n.t('editor:math.doubleClickToEdit')}
          className={cn(isBlock && 'block min-h-7 text-center')}
          onDoubleClick={() => setEditing(editor.isEditable)}
        >
          <Formula formula={formula} raw={raw} isBlock={isBlock} />
        </span>
      )}
    </NodeViewWrapper>
  )
}

function Formula({ formula, raw, isBlock }: { formula: string; raw: string; isBlock: boolean }) {
  const html = useMemo(() => typeset(formula, isBlock), [formula, isBlock])
  if (!formula.trim())
    return <span className="font-sans text-ink-3 text-small">{i18n.t('editor:math.doubleClickToEdit')}</span>
  if (html === null) return <span className="font-mono text-danger text-small">{raw}</span>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes the text, and is not told to trust it
  return <span dangerouslySetInnerHTML={{ __html: html }} />
}

function typeset(formula: string, displayMode: boolean): string | null {
  try {
    return katex.renderToString(formula, {
      displayMode,
      throwOnError: false,
      strict: false,
      errorColor: 'var(--danger)',
    })
  } catch {
    // Mistakes in the formula are shown in the output; this is the typesetter itself giving up, say on deep nesting.
    return null
  }
}

interface FormulaFieldProps {
  formula: string
  isBlock: boolean
  onDone(formula: string, byKey: boolean): void
}

/** Enter finishes; in a block formula Shift+Enter begins a new line. */
function FormulaField({ formula, isBlock, onDone }: FormulaFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isDone = useRef(false)
  useLayoutEffect(() => {
    field.current?.focus()
    field.current?.setSelectionRange(field.current.value.length, field.current.value.length)
  }, [])

  function finish(text: string, byKey: boolean): void {
    if (isDone.current) return
    isDone.current = true
    // A field gives every line end as "\n": that alone is no change.
    onDone(text === formula.replaceAll('\r\n', '\n') ? formula : text, byKey)
  }

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
    const finishes = event.key === 'Enter' && !(isBlock && event.shiftKey)
    if (isComposing(event) || !(finishes || event.key === 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    finish(finishes ? event.currentTarget.value : formula, true)
  }

  return (
    <Textarea
      ref={field}
      aria-label={i18n.t('editor:slash.items.mathBlock.description')}
      defaultValue={formula}
      spellCheck={false}
      className={cn(
        'min-h-0 font-mono text-small',
        isBlock ? 'block py-2' : 'w-auto min-w-[calc(8ch+14px)] max-w-full px-1.5 py-0.5 align-middle',
      )}
      onKeyDown={onKeyDown}
      onBlur={(event) => finish(event.currentTarget.value, false)}
    />
  )
}
