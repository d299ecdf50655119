// Where short notices appear: top centre, one line, with an undo where there is one. `toast` from sonner shows them.
// Outside modules, give `containerAriaLabel` in the interface's language.

import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Toaster as Base } from 'sonner'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'
import { Spinner } from './Spinner.tsx'

const icon = 'size-4 stroke-[1.6]'

/**
 * Leaves the focus where the user writes when a button is pressed, and gives it back when the notice that holds it ends.
 * Sonner hears of no focus, since it would give it back too late: when the last notice ends or the user turns to another
 * field, whose words would then land in the former one.
 */
function keepFocus(notices: HTMLElement | null): void {
  let former: HTMLElement | null = null
  const isOn = ({ target }: Event, selector: string) => (target as Element).closest(selector) !== null
  notices?.addEventListener('mousedown', (event) => {
    if (isOn(event, 'button, [data-removed=true]')) event.preventDefault()
  })
  notices?.addEventListener('click', (event) => {
    if (isOn(event, '[data-removed=true]')) event.stopPropagation() // it fades, and was answered already
  })
  notices?.addEventListener('focusin', (event) => {
    event.stopPropagation()
    const left = event.relatedTarget as HTMLElement | null
    if (!notices.contains(left)) former = left
  })
  notices?.addEventListener('focusout', ({ relatedTarget }) => {
    if (!relatedTarget) queueMicrotask(() => former?.focus({ preventScroll: true }))
  })
}

export function Toaster({ className, toastOptions, ...props }: ComponentProps<typeof Base>) {
  return (
    <Base
      ref={keepFocus}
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
  )
}
