// The body of a topic's page without a research note: the topic's map, and below that its listing.

import { Maximize2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { IconButton, Truncate } from '../ui/index.ts'

export interface TopicHomeMapPreviewProps {
  title: string
  /** The topic has no members, so there is no map of it. */
  empty: boolean
  graph: ReactNode
  onExpand(): void
  children: ReactNode
}

export function TopicHomeMapPreview({ title, empty, graph, onExpand, children }: TopicHomeMapPreviewProps) {
  const { t } = useTranslation('map')
  return (
    <div className="mt-6">
      {empty ? (
        <div className="relative grid h-50 place-items-center rounded-bar border border-line bg-wash">
          <div className="absolute inset-x-4 top-3 flex">
            <Truncate text={title} className="font-semibold font-serif text-small" />
          </div>
          <p className="text-ink-3 text-small">{t('drawer.emptyTopic')}</p>
        </div>
      ) : (
        <div className="relative isolate">
          {graph}
          <IconButton
            size="sm"
            label={t('drawer.expand')}
            data-map-control
            onClick={() => onExpand()}
            className="absolute top-2 right-2 z-sticky bg-paper shadow-menu"
          >
            <Maximize2 />
          </IconButton>
        </div>
      )}
      <div className="mt-6">{children}</div>
    </div>
  )
}
