// The title of a summary, which is the name of its file: typing in it changes nothing until Enter or leaving the field.

import { type ComponentProps, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { awaitedByEnding } from '../../platform/ending.ts'
import { cn } from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { DOC_TITLE_CLASS } from './docCardClasses.ts'

export interface PageTitleFieldProps
  extends Omit<ComponentProps<'input'>, 'aria-label' | 'value' | 'onChange' | 'title'> {
  title: string
  /**
   * `typed` is null when Enter was pressed on the title as it is. The typed title shows until the returned promise has
   * settled.
   */
  onCommit(typed: string | null, byEnter: boolean): Promise<void>
}

export function PageTitleField({ title, onCommit, className, ...props }: PageTitleFieldProps) {
  const { t } = useTranslation('page')
  const [typed, setTyped] = useState<string | null>(null)
  const isLeaving = useRef(false)

  /** Leaves the field. The blur that this causes must not commit the title a second time. */
  function leave(field: HTMLInputElement): void {
    isLeaving.current = true
    field.blur()
    isLeaving.current = false
  }

  function commit(byEnter: boolean): void {
    void awaitedByEnding(onCommit(typed, byEnter)).finally(() => setTyped(null))
  }

  return (
    <input
      {...props}
      aria-label={t('docCard.summaryTitle')}
      value={typed ?? title}
      spellCheck={false}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={(event) => {
        props.onBlur?.(event)
        if (!isLeaving.current && typed !== null) commit(false)
      }}
      onKeyDown={(event) => {
        if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
        event.preventDefault()
        event.stopPropagation()
        leave(event.currentTarget)
        if (event.key === 'Enter') commit(true)
        else setTyped(null)
      }}
      className={cn(
        '-mx-1.5 -my-0.5 block h-7 min-w-0 truncate rounded-badge border border-transparent px-1.25 outline-none transition-[border-color,box-shadow] duration-120 placeholder:text-ink-3 disabled:text-ink-3 not-read-only:focus:border-ring not-read-only:focus:ring-3 not-read-only:focus:ring-accent-soft not-read-only:not-focus:hover:border-line-2',
        DOC_TITLE_CLASS,
        className,
      )}
    />
  )
}
