// The frame of the reading settings: a sheet at the right edge of the window.

import type { ComponentProps } from 'react'
import { cn, SheetContent } from '../../ui/index.ts'

export function ReaderSettingsSheet({ className, ...props }: ComponentProps<typeof SheetContent>) {
  return <SheetContent side="right" className={cn('w-80 gap-0 px-5 py-4', className)} {...props} />
}
