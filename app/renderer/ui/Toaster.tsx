// Where short notices appear: top centre, one line, with an undo where there is one. `toast` from sonner shows them.
// Outside modules, give `containerAriaLabel` in the interface's language.

import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ComponentProps, MouseEvent } from 'react'
import { Toaster as Base } from 'sonner'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'
import { Spinner } from './Spinner.tsx'

const icon = 'size-4 stroke-[1.6]'

/**
 * Leaves the focus where the user writes. Sonner would give it back only with the last notice, and by then take it from
 * another field in the middle of a word.
 */
function keepFocus(event: MouseEvent): void {
  if ((event.target as Element).closest('button')) event.preventDefault()
}

export function Toaster({ className, toastOptions, ...props }: ComponentProps<typeof Base>) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the text
    <div onMouseDown={keepFocus} className="contents">
      <Base
        theme="light"
        position="top-center"
        offset={56}
        gap={8}
        expand
        className={cn('z-toast!', className)}
        icons={{
          success: <CircleCheck className={cn(icon, 'text-ok')} />,
          info: <Info className={cn(icon, 'text-ink-3')} />,
          warning: <TriangleAlert className={cn(icon, 'text-warn')} />,
          error: <CircleAlert className={cn(icon, 'text-destructive')} />,
          loading: <Spinner className="text-ink-3" />,
        }}
        toastOptions={{
          unstyled: true,
          ...toastOptions,
          classNames: {
            // Sonner gives a toast the whole width where the window has at most 600 px, as a module's frame does.
            toast:
              'left-1/2 flex min-h-10 w-max max-w-[min(560px,calc(100vw-32px))] -translate-x-1/2 items-center gap-2.5 rounded-menu bg-popover py-2 pr-4 pl-3 font-sans text-popover-foreground text-ui shadow-menu max-[601px]:translate-x-0',
            content: 'min-w-0',
            icon: 'relative grid size-4 shrink-0 place-items-center',
            description: 'text-ink-3 text-small',
            actionButton: cn(
              'ml-2 shrink-0 cursor-default rounded-badge font-semibold text-link hover:text-accent-hover active:text-accent-press',
              focusRing,
            ),
            cancelButton: cn('ml-2 shrink-0 cursor-default rounded-badge text-ink-2 hover:text-foreground', focusRing),
            ...toastOptions?.classNames,
          },
        }}
        {...props}
      />
    </div>
  )
}
