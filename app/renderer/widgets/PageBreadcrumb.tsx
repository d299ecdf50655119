// The breadcrumb at the left of a screen's header. The last item is the screen's heading.

import { ArrowLeft } from 'lucide-react'
import { Fragment, type ReactNode } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
  cn,
  focusRing,
  IconButton,
  Truncate,
} from '../ui/index.ts'

export interface BreadcrumbEntry {
  label: string
  onClick?: (() => void) | undefined
  /** True for a title that a person wrote, such as a topic's, rather than the name of a screen. */
  isTitle?: boolean | undefined
}

export interface PageBreadcrumbProps {
  /** The accessible name of the breadcrumb. */
  label?: string | undefined
  items: readonly BreadcrumbEntry[]
  /** Shows a button that leads back. */
  onBack?: (() => void) | undefined
  /** Makes the heading a button. */
  onCurrentClick?: (() => void) | undefined
  suffix?: ReactNode
  className?: string | undefined
}

export function PageBreadcrumb({ label, items, onBack, onCurrentClick, suffix, className }: PageBreadcrumbProps) {
  const { t } = useTranslation('app')
  const current = items.at(-1)
  return (
    <div className={cn('flex min-w-0 items-center gap-2', className)}>
      {onBack && (
        <IconButton label={t('breadcrumb.back')} onClick={onBack} className="-ml-2">
          <ArrowLeft />
        </IconButton>
      )}
      <Breadcrumb aria-label={label} className="min-w-0">
        <BreadcrumbList>
          {items.slice(0, -1).map((item) => (
            <Fragment key={item.label}>
              <BreadcrumbItem className={cn(item.isTitle && 'font-serif')}>
                {item.onClick ? (
                  <BreadcrumbLink render={<button type="button" onClick={item.onClick} />}>{item.label}</BreadcrumbLink>
                ) : (
                  <span className="text-ui">{item.label}</span>
                )}
              </BreadcrumbItem>
              <BreadcrumbSeparator />
            </Fragment>
          ))}
          {current && (
            <BreadcrumbItem>
              <h1 className={cn('min-w-0', current.isTitle && 'font-serif text-topic')}>
                <BreadcrumbPage className="block">
                  {onCurrentClick ? (
                    <button
                      type="button"
                      onClick={onCurrentClick}
                      className={cn('block max-w-full cursor-default rounded-badge hover:text-primary', focusRing)}
                    >
                      <Truncate text={current.label} />
                    </button>
                  ) : (
                    <Truncate text={current.label} />
                  )}
                </BreadcrumbPage>
              </h1>
            </BreadcrumbItem>
          )}
        </BreadcrumbList>
      </Breadcrumb>
      {suffix}
    </div>
  )
}
