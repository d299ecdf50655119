// Filters the list below it while the user types. Escape first empties the field; only the next one reaches the window.

import { Search, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { IconButton } from './IconButton.tsx'
import { InputGroup, InputGroupInput } from './InputGroup.tsx'
import { isInputMethodKey } from './inputMethod.ts'
import { Spinner } from './Spinner.tsx'

/**
 * Shows a controlled search input that reports each change through `onValueChange` and keeps no
 * text itself. Typing, Escape and the clear button all go through that callback. The spinner takes
 * the place of the clear button while `busy` is set.
 */
export interface SearchFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  /** Read aloud, and shown while the field is empty. */
  label: string
  clearLabel: string
  value: string
  onValueChange: (value: string) => void
  busy?: boolean
}

export function SearchField({
  label,
  clearLabel,
  value,
  onValueChange,
  busy = false,
  onKeyDown,
  className,
  ...props
}: SearchFieldProps) {
  return (
    <InputGroup className={className}>
      <Search />
      <InputGroupInput
        type="search"
        aria-label={label}
        placeholder={label}
        value={value}
        onChange={(event) => onValueChange(event.target.value)}
        onKeyDown={(event) => {
          // The caller's handler runs first and can claim Escape by preventing its default.
          onKeyDown?.(event)
          const isOwnEscape = event.key === 'Escape' && !event.defaultPrevented && !isInputMethodKey(event.nativeEvent)
          // An empty field lets Escape pass, so that handlers further out can act on it.
          if (!isOwnEscape || value === '') return
          event.preventDefault()
          event.stopPropagation()
          onValueChange('')
        }}
        {...props}
      />
      {busy && <Spinner />}
      {!busy && value !== '' && (
        <IconButton
          label={clearLabel}
          size="xs"
          className="-mr-1"
          onClick={(event) => {
            onValueChange('')
            // The clear button goes away once the value is empty, so the focus moves to the input
            // and typing can go on.
            event.currentTarget.closest('div')?.querySelector('input')?.focus()
          }}
        >
          <X />
        </IconButton>
      )}
    </InputGroup>
  )
}
