// The column of places at the left, open or folded to a rail of icons. The current place is a white index tab
// that opens into the page, so it covers the line between the two.

import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ComponentProps, createContext, type ReactNode, useContext, useEffect } from 'react'
import { focusRing, focusRingInside } from './classes.ts'
import { cn } from './cn.ts'
import { Hint } from './Tooltip.tsx'

const SidebarOpen = createContext(true)

/** False on the rail, where names and sub-lists are hidden. */
export function useSidebarOpen(): boolean {
  return useContext(SidebarOpen)
}

export interface SidebarProps extends ComponentProps<'aside'> {
  open: boolean
  onOpenChange: (open: boolean) => void
  width: string
  railWidth: string
  /** For the round button on the edge: what a press does now. */
  toggleLabel: string
  toggleHint: string
}

export function Sidebar({
  open,
  onOpenChange,
  width,
  railWidth,
  toggleLabel,
  toggleHint,
  className,
  style,
  children,
  ...props
}: SidebarProps) {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key.toLowerCase() !== 'b' || !(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey) return
      event.preventDefault()
      onOpenChange(!open)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [open, onOpenChange])

  return (
    <SidebarOpen value={open}>
      <aside
        style={{ width: open ? width : railWidth, ...style }}
        className={cn(
          'relative flex h-full shrink-0 flex-col bg-wash text-ink-2 text-ui transition-[width] duration-240 ease-out after:pointer-events-none after:absolute after:inset-y-0 after:right-0 after:w-px after:bg-line',
          className,
        )}
        {...props}
      >
        {children}
        <Hint text={toggleHint} side="right">
          <button
            type="button"
            aria-label={toggleLabel}
            aria-expanded={open}
            onClick={() => onOpenChange(!open)}
            className={cn(
              'absolute top-10.5 -right-2.75 z-bar grid size-5.75 cursor-default place-items-center rounded-full border border-line bg-paper text-ink-3 transition-colors duration-120 hover:border-line-2 hover:text-ink active:bg-hover',
              focusRing,
            )}
          >
            {open ? <ChevronLeft className="size-3" /> : <ChevronRight className="size-3" />}
          </button>
        </Hint>
      </aside>
    </SidebarOpen>
  )
}

export interface SidebarEntryProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  label: string
  onOpen: () => void
  icon?: ReactNode
  /** A heading, an entry below it, or one further in. */
  level?: 0 | 1 | 2
  current?: boolean
  /** For entries that fold the list below them. */
  expanded?: boolean
  /** The id of the panel that the entry fills. */
  controls?: string
  /** A tooltip that says more than the label. */
  hint?: string
  /** Buttons and dots at the right end; on the rail, a dot over the icon. */
  trailing?: ReactNode
}

const levels = [
  'h-8 gap-2.25 pl-1.75 font-semibold text-ink',
  'h-7.5 gap-2.25 pl-8 text-ink-2',
  'h-7 gap-2.25 pl-11.5 text-ink-2 text-small',
]

export function SidebarEntry({
  label,
  onOpen,
  icon,
  level = 1,
  current = false,
  expanded,
  controls,
  hint,
  trailing,
  className,
  ...props
}: SidebarEntryProps) {
  const open = useSidebarOpen()
  const button = (
    <button
      type="button"
      aria-label={open ? undefined : label}
      aria-current={current ? 'page' : undefined}
      aria-expanded={expanded}
      aria-controls={controls}
      onClick={onOpen}
      className={cn(
        'relative flex w-full cursor-default select-none items-center text-left transition-colors duration-120 [&>svg]:text-ink-3',
        open ? levels[level] : 'h-10 pl-3 [&>svg]:size-4.5',
        open && icon !== undefined && 'pl-1.75',
        current && (open ? 'before:h-4' : 'before:h-5'),
        current
          ? 'rounded-l-control border border-line border-r-0 bg-paper font-semibold text-ink before:absolute before:-left-px before:w-0.75 before:rounded-r-px before:bg-accent'
          : 'border border-transparent border-r-0 hover:text-ink [&:hover>svg]:text-ink',
        focusRingInside,
      )}
    >
      {icon}
      {open && <span className={cn('min-w-0 flex-1 truncate', trailing ? 'pr-10' : 'pr-3')}>{label}</span>}
    </button>
  )
  const tooltip = open ? hint : (hint ?? label)
  return (
    <div
      className={cn(
        'group/row relative flex items-center',
        open ? 'ml-2.5' : 'mb-1 ml-3.5',
        current && 'z-sticky',
        !current &&
          'before:pointer-events-none before:absolute before:inset-y-px before:right-2.5 before:left-0 before:rounded-control hover:before:bg-press/60',
        className,
      )}
      {...props}
    >
      {tooltip ? (
        <Hint text={tooltip} side="right">
          {button}
        </Hint>
      ) : (
        button
      )}
      {trailing && (
        <span
          className={cn(
            'absolute flex items-center gap-1',
            open ? 'right-4' : 'pointer-events-none top-2.25 left-7.5 [&_button]:hidden',
          )}
        >
          {trailing}
        </span>
      )}
    </div>
  )
}
