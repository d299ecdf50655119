// A dialog's line of text, in which Enter goes on.

import { type RefObject, useEffect, useRef } from 'react'
import { TextField } from '../ui/index.ts'
import { isComposing } from '../widgets/keyEvents.ts'

export interface DialogTextFieldProps {
  label: string
  placeholder?: string | undefined
  value: string
  error?: string | undefined
  /** True unless given: the field takes the keyboard, with its text selected. */
  autoFocus?: boolean | undefined
  fieldRef?: RefObject<HTMLInputElement | null> | undefined
  onChange(text: string): void
  onSubmit(): void
}

export function DialogTextField({ autoFocus = true, fieldRef, onChange, onSubmit, ...shown }: DialogTextFieldProps) {
  const ownRef = useRef<HTMLInputElement>(null)
  const field = fieldRef ?? ownRef
  useEffect(() => {
    if (!autoFocus) return
    // A tick later, so that the dialog has noted where the keyboard is to return to.
    const timer = setTimeout(() => {
      field.current?.focus()
      field.current?.select()
    })
    return () => clearTimeout(timer)
  }, [autoFocus, field])

  return (
    <TextField
      {...shown}
      ref={field}
      labelHidden
      autoComplete="off"
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        // The input method's Escape must not close the dialog.
        if (isComposing(event)) event.stopPropagation()
        else if (event.key === 'Enter') {
          event.preventDefault()
          onSubmit()
        }
      }}
    />
  )
}
