// A title on one line. When it is cut off, a tooltip shows all of it.

import { useRef, useState } from 'react'
import { cn } from './cn.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from './Tooltip.tsx'

export function Truncate({ text, className }: { text: string; className?: string }) {
  const line = useRef<HTMLSpanElement>(null)
  const [open, setOpen] = useState(false)
  const isCut = () => line.current !== null && line.current.scrollWidth > line.current.clientWidth
  return (
    <Tooltip open={open} onOpenChange={(next) => setOpen(next && isCut())}>
      <TooltipTrigger render={<span ref={line} className={cn('block truncate', className)} />}>{text}</TooltipTrigger>
      {open && <TooltipContent align="start">{text}</TooltipContent>}
    </Tooltip>
  )
}
