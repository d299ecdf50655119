// A formula in the editor: typeset, or as its source in a field after a double click.

import { GapCursor } from '@tiptap/pm/gapcursor'
import { Selection } from '@tiptap/pm/state'
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import katex from 'katex'
import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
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
  // The formula before the edit, delimiters and all; null while the field is closed.
  const [original, setOriginal] = useState<string | null>(null)
  const startEditing = () => setOriginal(editor.isEditable ? raw : null)

  const startIfRequested = useEffectEvent(() => isBlock && consumeMathEditRequest() && startEditing())
  useLayoutEffect(() => void startIfRequested(), [])

  function setRaw(next: string): void {
    if (next !== raw && !editor.isDestroyed) updateAttributes({ raw: next })
  }

  /** Puts the caret behind the formula, which must not stay selected: Backspace would delete it. */
  function placeCaretAfter(): void {
    const pos = getPos()
    if (pos === undefined) return
    const $after = editor.state.doc.resolve(pos + node.nodeSize)
    const caret = isBlock && !$after.nodeAfter?.isTextblock ? new GapCursor($after) : Selection.near($after)
    editor.view.dispatch(editor.state.tr.setSelection(caret))
  }

  return (
    <NodeViewWrapper as={isBlock ? 'div' : 'span'} data-drag-handle={isBlock && original === null ? '' : undefined}>
      {original !== null ? (
        <FormulaField
          formula={formulaOf(original, isBlock)}
          isBlock={isBlock}
          // The node changes at every key, so that the autosave has the formula even if the window closes over the open
          // field.
          onChange={(typed) => setRaw(rawOf(typed, original, isBlock) ?? original)}
          onDone={(typed, byKey) => {
            setOriginal(null)
            if (byKey) placeCaretAfter()
            const next = rawOf(typed, original, isBlock)
            if (next === null) deleteNode()
            else setRaw(next)
            if (byKey) editor.view.focus()
          }}
        />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the editor around it takes the keys
        <span
          title={i18n.t('editor:math.doubleClickToEdit')}
          className={cn(isBlock && 'block min-h-7 text-center')}
          onDoubleClick={startEditing}
        >
          <Formula formula={formulaOf(raw, isBlock)} raw={raw} isBlock={isBlock} />
        </span>
      )}
    </NodeViewWrapper>
  )
}

function formulaOf(raw: string, isBlock: boolean): string {
  if (!isBlock) return raw.replace(/^\$|\$$/g, '')
  return raw
    .replace(/^\$\$|\$\$$/g, '')
    .replaceAll('\r\n', '\n')
    .replace(/^\n|\n$/g, '')
}

/**
 * Returns the typed formula with its delimiters. Null for an empty inline formula: within a line, dollar signs need
 * something between them, and no blank inside.
 */
function rawOf(typed: string, original: string, isBlock: boolean): string | null {
  if (typed === formulaOf(original, isBlock)) return original
  if (isBlock) return `$$\n${typed}\n$$`
  const line = typed.replace(/\s*\n\s*/g, ' ').trim()
  return line ? `$${line}$` : null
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
  onChange(formula: string): void
  /** Called at the end of the edit: after Escape with the formula that the field began with. */
  onDone(formula: string, byKey: boolean): void
}

/** The field in which a formula is typed. Enter finishes; in a block formula Shift+Enter begins a new line. */
function FormulaField({ formula, isBlock, onChange, onDone }: FormulaFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isDone = useRef(false)
  useLayoutEffect(() => {
    field.current?.focus()
    field.current?.setSelectionRange(field.current.value.length, field.current.value.length)
  }, [])

  function finish(text: string, byKey: boolean): void {
    if (isDone.current) return
    isDone.current = true
    onDone(text, byKey)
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
      onInput={(event) => onChange(event.currentTarget.value)}
      onKeyDown={onKeyDown}
      onBlur={(event) => finish(event.currentTarget.value, false)}
    />
  )
}
