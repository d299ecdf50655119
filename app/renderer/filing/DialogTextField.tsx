// A dialog's single-line text field, in which Enter submits.

import { type RefObject, useEffect, useRef } from 'react'
import { TextField } from '../ui/index.ts'
import { isComposing } from '../widgets/keyEvents.ts'

export interface DialogTextFieldProps {
  label: string
  placeholder?: string | undefined
  value: string
  error?: string | undefined
  /** Focuses the field and selects its text. True by default. */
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
    // The field gets the focus a tick later, so that the dialog has noted which element gets it back.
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
