// A name edited in its place. Enter or leaving the field keeps what was typed, Escape drops it;
// keys that belong to an input method do neither.

import { useRef } from 'react'
import { cn } from './cn.ts'

export interface RenameFieldProps {
  label: string
  value: string
  /** Called once at the end, with the trimmed text, or with null when nothing is to be changed. */
  onDone: (name: string | null) => void
  className?: string
}

export function RenameField({ label, value, onDone, className }: RenameFieldProps) {
  const done = useRef(false)

  function finish(typed: string | null) {
    // Removing the field blurs it, which would end it a second time.
    if (done.current) return
    done.current = true
    const name = typed?.trim()
    onDone(name && name !== value ? name : null)
  }

  return (
    <input
      ref={(input) => {
        if (!input || input === document.activeElement) return
        input.focus()
        input.select()
      }}
      aria-label={label}
      defaultValue={value}
      spellCheck={false}
      onBlur={(event) => finish(event.currentTarget.value)}
      onKeyDown={(event) => {
        // The list around it has keys of its own.
        event.stopPropagation()
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') finish(event.currentTarget.value)
        if (event.key === 'Escape') finish(null)
      }}
      className={cn(
        'h-7 w-full min-w-0 rounded-badge border border-ring bg-background px-1.5 text-foreground ring-3 ring-accent-soft outline-none',
        className,
      )}
    />
  )
}
