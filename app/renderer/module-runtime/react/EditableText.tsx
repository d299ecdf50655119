// A text of a module that the user can change in place, without touching the code. It is styled inline, because a
// module's style sheet holds only the classes of the kit and of the module itself.
import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { useIsTextEditing, useModuleText } from './moduleHooks.ts'
import { runtimeTexts } from './runtimeTexts.ts'

const TEXT_STYLE: CSSProperties = {
  display: 'inline-block',
  position: 'relative',
  minWidth: '1ch',
  maxWidth: '100%',
  whiteSpace: 'pre-wrap',
  overflowWrap: 'anywhere',
}

const FIELD_STYLE: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  minHeight: '1lh',
  padding: 0,
  margin: 0,
  border: 0,
  resize: 'none',
  overflow: 'hidden',
  font: 'inherit',
  textAlign: 'inherit',
  color: 'inherit',
  background: 'transparent',
  outline: '1px dashed currentColor',
  outlineOffset: 2,
}

export interface EditableTextProps {
  /** The id under which the page stores the changed text. */
  id: string
  /** The text until the user changes it. */
  children?: string
  className?: string
}

export function EditableText({ id, children = '', className }: EditableTextProps) {
  const [text, storeText] = useModuleText(id, children)
  const isEditing = useIsTextEditing()
  const [workingText, setWorkingText] = useState(text)
  const [error, setError] = useState('')
  const isComposing = useRef(false)

  useEffect(() => {
    if (!isComposing.current) setWorkingText(text)
  }, [text])

  function save(value: string): void {
    setWorkingText(value)
    if (isComposing.current || value === text) return
    try {
      storeText(value)
      setError('')
    } catch (failure) {
      setWorkingText(text)
      setError(errorMessageOr(failure, runtimeTexts().saveFailed))
    }
  }

  function endCompositionAndSave({ currentTarget }: { currentTarget: HTMLTextAreaElement }): void {
    isComposing.current = false
    save(currentTarget.value)
  }

  return (
    <>
      <span data-module-text={id} className={className} style={TEXT_STYLE}>
        {isEditing ? (
          <>
            {/* Gives the span the size of the text, and a line's height when it is empty. */}
            <span style={{ visibility: 'hidden' }}>{`${workingText}\u200b`}</span>
            <textarea
              rows={1}
              aria-label={runtimeTexts().editLabel}
              style={FIELD_STYLE}
              value={workingText}
              onChange={(event) => save(event.currentTarget.value)}
              onCompositionStart={() => {
                isComposing.current = true
              }}
              onCompositionEnd={endCompositionAndSave}
              onBlur={endCompositionAndSave}
            />
          </>
        ) : (
          text
        )}
      </span>
      {error && (
        <span role="alert" style={{ display: 'block', color: 'var(--destructive)' }}>
          {error}
        </span>
      )}
    </>
  )
}
