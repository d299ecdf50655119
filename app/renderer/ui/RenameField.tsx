// A field that edits a name in its place. Enter or leaving the field keeps what was typed, Escape drops it; keys that
// belong to an input method do neither. An objection to the name is shown under the field.

import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { awaitedByEnding } from '../platform/ending.ts'
import { cn } from './cn.ts'
import { isInputMethodKey } from './inputMethod.ts'
import { Spinner } from './Spinner.tsx'

export interface RenameFieldProps {
  label: string
  value: string
  /** Called with the trimmed text while the user types. Returns the objection to the name, or null. */
  validate?: ((name: string) => string | null) | undefined
  /**
   * Called at the end, with the trimmed text, or with null when the name stays as it was. While a returned promise is
   * pending, the field is disabled; when it resolves to a message, the field shows that and can be edited again.
   */
  onDone: (name: string | null) => unknown
  /** Read aloud while `onDone` is pending. */
  busyLabel?: string | undefined
  className?: string | undefined
}

export function RenameField({ label, value, validate, onDone, busyLabel, className }: RenameFieldProps) {
  const [typed, setTyped] = useState(value)
  const [refusal, setRefusal] = useState<string | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const isDone = useRef(false)
  const endedByKey = useRef(false)
  const errorId = useId()
  useLayoutEffect(() => {
    if (!isBusy) input.current?.focus()
  }, [isBusy])
  useLayoutEffect(() => {
    input.current?.select()
    const row = input.current?.closest('tr, li')
    // After Enter or Escape the focus would be lost with the field, so it moves to the row's button.
    return () =>
      queueMicrotask(() => {
        const isLost = endedByKey.current && document.activeElement === document.body
        if (isLost) row?.querySelector('button')?.focus({ preventScroll: true })
      })
  }, [])

  const name = typed.trim()
  const objection = (name !== value && validate?.(name)) || null
  const error = refusal ?? objection

  async function finish(isKept: boolean): Promise<void> {
    // Disabling or removing the field blurs it, which would end it a second time.
    if (isDone.current) return
    isDone.current = true
    const outcome = onDone(isKept && name !== '' && name !== value ? name : null)
    if (!(outcome instanceof Promise)) return
    setIsBusy(true)
    const message: unknown = await awaitedByEnding(outcome)
    if (typeof message !== 'string') return
    isDone.current = false
    setRefusal(message)
    setIsBusy(false)
  }

  function handleKey(event: KeyboardEvent): void {
    // The list around the field has keys of its own.
    event.stopPropagation()
    if (isInputMethodKey(event.nativeEvent)) return
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    endedByKey.current = true
    if (event.key === 'Escape') void finish(false)
    else if (name === '' || objection === null) void finish(true)
  }

  return (
    <div className="relative w-full min-w-0">
      <input
        ref={input}
        aria-label={label}
        aria-invalid={error !== null || undefined}
        aria-describedby={error === null ? undefined : errorId}
        value={typed}
        disabled={isBusy}
        spellCheck={false}
        onChange={(event) => {
          setTyped(event.target.value)
          setRefusal(null)
        }}
        onBlur={() => finish(error === null)}
        onKeyDown={handleKey}
        className={cn(
          'block h-7 w-full rounded-badge border border-ring bg-background px-1.5 text-foreground outline-none ring-3 ring-accent-soft disabled:border-line-2 disabled:pr-7 disabled:text-ink-2 disabled:ring-0 aria-invalid:border-destructive aria-invalid:ring-danger-soft',
          className,
        )}
      />
      {isBusy && <Spinner label={busyLabel} className="absolute top-1.5 right-1.5 text-ink-3" />}
      {error !== null && (
        // The error lies over what follows, so that no row moves, and also over the sticky head of the next group.
        <p
          id={errorId}
          role="alert"
          className="wrap-anywhere absolute top-8 left-0 z-bar max-w-full rounded-control bg-paper px-2 py-1 text-danger text-small shadow-menu"
        >
          {error}
        </p>
      )}
    </div>
  )
}
