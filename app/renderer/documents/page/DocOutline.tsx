// The outline beside a page: its headings as a list, or folded to one dash for each.

import { ChevronsLeft, TableOfContents } from 'lucide-react'
import { createContext, memo, type ReactNode, type RefObject, use, useEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, focusRing, focusRingInside, Hint, IconButton } from '../../ui/index.ts'
import { type DocHeading, scrollToHeading, useActiveHeading, useDocHeadings } from './useDocHeadings.ts'

/** True in a card that has no room for the open outline. */
export const NarrowDocCardContext = createContext(false)

interface OutlineSource {
  /** The element that holds the headings. */
  body: HTMLElement | null
  scrollRef: RefObject<HTMLElement | null>
}

interface Toggle {
  open: boolean
  onToggle(): void
}

/** In a narrow card the list floats over the text, and opening it leaves the caller's flag alone. */
export function CollapsibleOutline({ open, onToggle, ...source }: OutlineSource & Toggle) {
  const { t } = useTranslation('page')
  const isNarrow = use(NarrowDocCardContext)
  const [isFloating, setIsFloating] = useState(false)
  const toggle = isNarrow ? () => setIsFloating(!isFloating) : onToggle
  const collapse = (
    <IconButton size="xs" label={t('outline.collapse')} onClick={toggle}>
      <ChevronsLeft />
    </IconButton>
  )
  if (open && !isNarrow) return <DocOutline {...source} action={collapse} />
  return (
    <div className="relative">
      <DashStrip {...source} open={isNarrow && isFloating} onToggle={toggle} />
      {isNarrow && isFloating && (
        <div className="absolute top-0 left-0 w-55 rounded-menu bg-popover p-2 shadow-menu">
          <DocOutline {...source} action={collapse} />
        </div>
      )}
    </div>
  )
}

export function DocOutline({ body, scrollRef, action }: OutlineSource & { action?: ReactNode }) {
  const { t } = useTranslation('page')
  const headings = useDocHeadings(body)
  return (
    <nav aria-label={t('outline.label')} className="text-small">
      <div className="mb-1.5 flex h-6 items-center justify-between pl-3 font-semibold text-ink-3">
        {t('outline.title')}
        {action}
      </div>
      {headings.length > 0 ? (
        <HeadingList headings={headings} scrollRef={scrollRef} />
      ) : (
        <p className="pl-3 text-ink-3">{t('outline.empty')}</p>
      )}
    </nav>
  )
}

interface HeadingsProps extends Pick<OutlineSource, 'scrollRef'> {
  headings: readonly DocHeading[]
}

// The card around is drawn again at every key; the headings seldom change.
const HeadingList = memo(function HeadingList({ headings, scrollRef }: HeadingsProps) {
  const active = useActiveHeading(headings, scrollRef)
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const row = list.current?.children[active]
    if (list.current && row) revealRow(list.current, row)
  }, [active])

  const topLevel = smallestLevel(headings)
  return (
    <div ref={list} className="max-h-[calc(100vh-220px)] overflow-y-auto">
      {headings.map((heading, place) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: headings may read alike
          key={place}
          type="button"
          title={heading.text}
          aria-current={place === active ? 'location' : undefined}
          onClick={() => scrollRef.current && scrollToHeading(heading, scrollRef.current)}
          style={{ paddingLeft: 10 + Math.min(heading.level - topLevel, 3) * 12 }}
          className={cn(
            'block h-7 w-full cursor-default truncate border-line border-l-2 pr-1 text-left font-serif text-ink-3 transition-colors duration-120 hover:text-ink aria-[current]:border-ink aria-[current]:font-semibold aria-[current]:text-ink',
            focusRingInside,
          )}
        >
          {heading.text}
        </button>
      ))}
    </div>
  )
})

function DashStrip({ body, scrollRef, open, onToggle }: OutlineSource & Toggle) {
  const { t } = useTranslation('page')
  const headings = useDocHeadings(body)
  return (
    <Hint text={t('outline.expand')} side="right">
      <button
        type="button"
        aria-label={t('outline.expand')}
        aria-pressed={open}
        onClick={onToggle}
        className={cn(
          'flex max-h-[calc(100vh-220px)] w-7 cursor-default flex-col rounded-control py-1 pl-1.5 text-ink-3 transition-colors duration-120 hover:bg-hover active:bg-press',
          focusRing,
        )}
      >
        {headings.length > 0 ? <Dashes headings={headings} scrollRef={scrollRef} /> : <TableOfContents />}
      </button>
    </Hint>
  )
}

/** The dashes of a long page move closer together, so that the strip stays inside the window. */
const Dashes = memo(function Dashes({ headings, scrollRef }: HeadingsProps) {
  const active = useActiveHeading(headings, scrollRef)
  const topLevel = smallestLevel(headings)
  return headings.map(({ level }, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: headings may read alike
    <span key={place} className="flex h-3 min-h-0 items-center first:mt-0.5 last:mb-0.5">
      <span
        className={cn(
          'h-0.5 rounded-full',
          place === active ? 'relative w-4 bg-ink' : ['bg-line-2', level === topLevel ? 'w-3' : 'w-2'],
        )}
      />
    </span>
  ))
})

function smallestLevel(headings: readonly DocHeading[]): number {
  return Math.min(...headings.map(({ level }) => level))
}

/** `scrollIntoView` would also stop a smooth scroll of the page around the list. */
function revealRow(list: Element, row: Element): void {
  const outer = list.getBoundingClientRect()
  const inner = row.getBoundingClientRect()
  list.scrollTop += Math.min(inner.top - outer.top, 0) + Math.max(inner.bottom - outer.bottom, 0)
}
