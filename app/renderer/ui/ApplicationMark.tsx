// The application's own sign: a quill that touches water.

import { cn } from './cn.ts'

/**
 * Draws the sign as inline SVG coloured by theme classes, so it follows the accent colours. Screen
 * readers skip it, so where it stands alone the element around it needs a name.
 */
export function ApplicationMark({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 24 24" fill="none" aria-hidden="true" className={cn('size-6 shrink-0', className)}>
      <ellipse cx="8.6" cy="18.4" rx="7.4" ry="2.9" className="stroke-accent-line" strokeWidth="1.2" />
      <ellipse cx="8.6" cy="18.4" rx="3.4" ry="1.25" className="stroke-accent" strokeWidth="1.1" />
      <path d="M8.6 18.2C8.9 9.6 13.2 4 21.6 2.2c-.3 6.7-4.1 11.2-10.5 11.7z" className="fill-accent" />
      <path d="M8.6 18.2c1.5-4.6 4-8.4 7.8-11.3" className="stroke-accent-line" strokeWidth="0.7" />
    </svg>
  )
}
