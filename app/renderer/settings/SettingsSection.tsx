// A panel of the settings dialog, divided from the one above by a line.

import { type ReactNode, useId } from 'react'

export function SettingsSection({
  title,
  beside,
  children,
}: {
  title: string
  /** Shown in the same line as the title. */
  beside?: ReactNode
  children: ReactNode
}) {
  const titleId = useId()
  return (
    <section aria-labelledby={titleId} className="border-line border-t py-4">
      <div className="flex items-center gap-2">
        <h3 id={titleId} className="font-semibold">
          {title}
        </h3>
        {beside}
      </div>
      {children}
    </section>
  )
}
