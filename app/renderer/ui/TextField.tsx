// A labelled line of text with its description and, when something is wrong, the error in words under it.

import { type ComponentProps, type ReactNode, useId } from 'react'
import { Input } from './Input.tsx'
import { Spinner } from './Spinner.tsx'

export interface TextFieldProps extends ComponentProps<typeof Input> {
  label: ReactNode
  /** Hides the label from sight, where the place says enough. */
  labelHidden?: boolean
  description?: ReactNode
  error?: ReactNode
  busy?: boolean
}

export function TextField({
  label,
  labelHidden = false,
  description,
  error,
  busy = false,
  id,
  className,
  ...props
}: TextFieldProps) {
  const ownId = useId()
  const inputId = id ?? ownId
  const noteId = `${inputId}-note`
  const note = error ?? description
  return (
    <div className={className}>
      <label htmlFor={inputId} className={labelHidden ? 'sr-only' : 'mb-1.5 block font-semibold text-ui'}>
        {label}
      </label>
      <div className="relative">
        <Input
          id={inputId}
          aria-invalid={error ? true : undefined}
          aria-describedby={note ? noteId : undefined}
          className={busy ? 'pr-9' : undefined}
          {...props}
        />
        {busy && <Spinner className="absolute top-2 right-2.5 text-ink-3" />}
      </div>
      {note && (
        <p
          id={noteId}
          role={error ? 'alert' : undefined}
          className={`mt-1 text-small ${error ? 'text-danger' : 'text-ink-3'}`}
        >
          {note}
        </p>
      )}
    </div>
  )
}
