// Shows what failed, what that means for the user, and a button that tries again.

import { CircleAlert, RotateCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'

/**
 * Renders a centred alert from its props alone: icon and title, then the description and the
 * button where they are given. It keeps no state, so the caller does the work in `onRetry` and
 * reports it back through `retrying`, which becomes the button's `busy`.
 */
export interface ErrorStateProps {
  title: ReactNode
  description?: ReactNode
  /**
   * Decides whether the button exists at all: with `onRetry` but no label, none is drawn.
   */
  retryLabel?: string
  onRetry?: () => void
  retrying?: boolean
  className?: string
}

export function ErrorState({ title, description, retryLabel, onRetry, retrying, className }: ErrorStateProps) {
  return (
    <div role="alert" className={cn('flex flex-col items-center justify-center px-6 py-8 text-center', className)}>
      <CircleAlert className="mb-1.5 size-5 text-danger" />
      <p className="wrap-anywhere max-w-150 text-balance font-semibold text-title">{title}</p>
      {description && (
        <p className="wrap-anywhere mt-1.5 max-w-90 text-pretty text-ink-3 text-small leading-5">{description}</p>
      )}
      {retryLabel && (
        <Button variant="outline" size="sm" busy={retrying} onClick={onRetry} className="mt-3">
          <RotateCw />
          {retryLabel}
        </Button>
      )}
    </div>
  )
}
