// A section of the gallery: a heading with a line, and its examples.

import type { ReactNode } from 'react'
import { cn } from '../index.ts'

export function Section({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <section className={cn('min-w-0', className)}>
      <h2 className="mb-2 border-line border-b pb-1.25 font-semibold text-ink-3 text-small">{title}</h2>
      {children}
    </section>
  )
}
