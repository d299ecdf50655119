// The column of places at the left, open or folded to a rail of icons. The current place is a white index tab
// that opens into the page, so it covers the line between the two.

import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ComponentProps, createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { focusRing, focusRingInside } from './classes.ts'
import { cn } from './cn.ts'
import { Hint, Tooltip, TooltipContent, TooltipTrigger } from './Tooltip.tsx'

const SidebarOpen = createContext(true)

/** Returns false on the rail, where names and sub-lists are hidden. */
export function useSidebarOpen(): boolean {
  return useContext(SidebarOpen)
}

export interface SidebarProps extends ComponentProps<'aside'> {
  open: boolean
  onOpenChange: (open: boolean) => void
  width: string
  railWidth: string
  /** The label of the round button on the edge: it says what a press does now. */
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
      // The editor has used the same keys to make text bold.
      if (event.defaultPrevented) return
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
        <div className="flex min-h-0 flex-1 overflow-x-clip">
          {/* While the column widens, its texts already have their room and do not reflow. */}
          <div className="flex min-w-0 flex-1 flex-col" style={{ minWidth: open ? width : undefined }}>
            {children}
          </div>
        </div>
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
  /** True while the list below the entry is unfolded. Only for entries that fold one. */
  expanded?: boolean | undefined
  /** The id of the panel that the entry fills. */
  controls?: string | undefined
  /** A tooltip that says more than the label. Without it, one appears only where the label is cut or hidden. */
  hint?: string | undefined
  /** Something new here: a dot after the label, on the rail over the icon. */
  dot?: ReactNode
  /** Buttons that appear at the right end with the pointer or the keyboard's focus. */
  actions?: ReactNode
  /** Always shown at the right end. */
  trailing?: ReactNode
}

const levels = [
  'h-8 pl-1.75 font-semibold text-ink',
  'h-7.5 pl-8 text-ink-2',
  'h-7 pt-px pl-11.5 text-ink-2 text-small',
]

/**
 * The classes of what is hidden until the pointer or the focus is on the row, but always within reach of the Tab key.
 */
const revealed =
  'pointer-events-none absolute right-4 flex items-center gap-1 opacity-0 group-hover/row:pointer-events-auto group-hover/row:static group-hover/row:opacity-100 group-has-focus-visible/row:pointer-events-auto group-has-focus-visible/row:static group-has-focus-visible/row:opacity-100'

export function SidebarEntry({
  label,
  onOpen,
  icon,
  level = 1,
  current = false,
  expanded,
  controls,
  hint,
  dot,
  actions,
  trailing,
  className,
  'aria-keyshortcuts': keyShortcuts,
  ...props
}: SidebarEntryProps) {
  const open = useSidebarOpen()
  const name = useRef<HTMLSpanElement>(null)
  const [isExplained, setIsExplained] = useState(false)
  const needsHint = () => hint !== undefined || !name.current || name.current.scrollWidth > name.current.clientWidth
  return (
    <div
      className={cn(
        'group/row relative grid grid-cols-[minmax(0,1fr)_auto] items-center',
        open ? 'ml-2.5' : 'mb-1 ml-3.5',
        current && 'z-sticky',
        className,
      )}
      {...props}
    >
      <Tooltip open={isExplained} onOpenChange={(next) => setIsExplained(next && needsHint())}>
        <TooltipTrigger
          render={<button type="button" />}
          aria-label={open ? undefined : label}
          aria-current={current ? 'page' : undefined}
          aria-expanded={expanded}
          aria-controls={controls}
          aria-keyshortcuts={keyShortcuts}
          onClick={onOpen}
          className={cn(
            'relative col-span-full row-start-1 grid cursor-default select-none grid-cols-subgrid items-center border text-left transition-colors duration-120 [&_svg]:text-ink-3',
            open ? levels[level] : 'h-10 pl-3 [&_svg]:size-4.5',
            open && icon !== undefined && 'pl-1.75',
            current
              ? 'rounded-l-control border-line border-r-0 bg-paper font-semibold text-ink before:absolute before:-left-px before:w-0.75 before:rounded-r-[2px] before:bg-accent'
              : 'rounded-control border-transparent bg-clip-padding hover:text-ink active:bg-press group-hover/row:not-active:bg-press/60 group-data-popup-open/row:bg-press/60 [&:hover_svg]:text-ink',
            current ? (open ? 'before:h-4' : 'before:h-5') : open ? 'mr-2.5' : 'mr-3.5',
            focusRingInside,
          )}
        >
          <span className="flex min-w-0 items-center gap-2.25">
            {icon}
            {open && (
              <>
                <span ref={name} className="truncate">
                  {label}
                </span>
                {dot}
              </>
            )}
          </span>
        </TooltipTrigger>
        <TooltipContent side="right">{hint ?? label}</TooltipContent>
      </Tooltip>
      {open ? (
        <span className="relative col-start-2 row-start-1 flex items-center gap-1 pr-4 pl-1 empty:pr-3 empty:pl-0">
          {actions && <span className={revealed}>{actions}</span>}
          {trailing}
        </span>
      ) : (
        <span className="pointer-events-none absolute top-2.25 left-7.5 flex">{dot}</span>
      )}
    </div>
  )
}
