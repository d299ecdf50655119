// Looks that several components share, as class names, and the type of props that may add to them.

export type Styled<Props> = Omit<Props, 'className'> & { className?: string | undefined }

export const focusRing = 'focus-visible:outline-2 focus-visible:outline-offset-2 focus-visible:outline-ring'

/** The focus ring of rows: the list would cut off a ring outside them. */
export const focusRingInside = 'focus-visible:outline-2 focus-visible:-outline-offset-2 focus-visible:outline-ring'

/** The motion of what opens beside its trigger: it fades in and moves 4 px away from the trigger. */
export const popupMotion =
  'transition-[opacity,translate] duration-150 ease-out motion-reduce:transition-none data-starting-style:opacity-0 data-ending-style:opacity-0 data-[side=bottom]:data-starting-style:-translate-y-1 data-[side=top]:data-starting-style:translate-y-1 data-[side=left]:data-starting-style:translate-x-1 data-[side=right]:data-starting-style:-translate-x-1'

export const menuPopup =
  'max-h-(--available-height) min-w-40 overflow-y-auto rounded-menu bg-popover p-1 text-ui text-popover-foreground shadow-menu outline-none'

export const menuRow =
  'flex min-h-7.5 w-full cursor-default select-none items-center gap-2.5 rounded-badge px-2 text-left outline-none data-highlighted:bg-hover data-disabled:text-ink-4 [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:stroke-[1.6] [&>svg]:text-ink-3 data-disabled:[&>svg]:text-ink-4'

export const menuLabel = 'flex h-6.75 items-center px-2 text-small text-ink-3'

export const menuLine = 'mx-2 my-1 h-px bg-line'

/** A control that holds text, whether a single input or a group around one. */
export const fieldBox =
  'h-8 w-full min-w-0 rounded-control border border-input bg-background text-ui text-foreground transition-[border-color,box-shadow] duration-120 hover:border-edge'

/** The box of an input or textarea, which shows its own states. */
export const textInput = `${fieldBox} px-2.5 outline-none placeholder:text-ink-3 focus:border-ring focus:ring-3 focus:ring-accent-soft disabled:border-line disabled:bg-hover disabled:text-ink-4 disabled:placeholder:text-ink-4 aria-invalid:border-destructive aria-invalid:focus:ring-danger-soft`

export const dialogOverlay =
  'fixed inset-0 z-dialog bg-scrim transition-opacity duration-200 ease-out motion-reduce:transition-none data-starting-style:opacity-0 data-ending-style:opacity-0'

/** Centres a dialog and keeps it off the window's edges. */
export const dialogFrame = 'fixed inset-0 z-dialog grid place-items-center p-4'

export const dialogPopup =
  'relative flex max-h-[calc(100dvh-32px)] w-full flex-col gap-4 overflow-y-auto rounded-dialog bg-background px-6 pt-5.5 pb-3.5 text-ui text-foreground shadow-dialog outline-none transition-[opacity,translate] duration-200 ease-out motion-reduce:transition-none data-starting-style:translate-y-2 data-starting-style:opacity-0 data-ending-style:opacity-0'

export const dialogWidth = { default: 'max-w-120', wide: 'max-w-160' }
