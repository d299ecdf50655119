// Several lines of text; it grows with what is written.

import type { ComponentProps } from 'react'
import { textInput } from './classes.ts'
import { cn } from './cn.ts'

export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      className={cn(textInput, 'field-sizing-content h-auto min-h-19 resize-none py-1.5', className)}
      {...props}
    />
  )
}
