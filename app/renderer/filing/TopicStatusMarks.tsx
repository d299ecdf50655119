// The two marks of a topic's status. Both are hidden from assistive technology: the status's word stands beside them.

import { cn, StatusRing } from '../ui/index.ts'
import { TOPIC_STATUS_DOT_CLASSES } from '../wiki/topics/topicStatus.ts'
import type { TopicStatus } from '../wiki/wikiIndex.ts'

interface MarkProps {
  status: TopicStatus
  className?: string | undefined
}

const RINGS = { 未解答: 'open', 部分回答: 'partial', 已回答: 'answered' } as const

export function TopicStatusRing({ status, className }: MarkProps) {
  return <StatusRing status={RINGS[status]} data-status-ring={status} className={className} />
}

export function TopicStatusDot({ status, className }: MarkProps) {
  return (
    <span
      aria-hidden
      className={cn('inline-block size-[7px] shrink-0 rounded-full', TOPIC_STATUS_DOT_CLASSES[status], className)}
    />
  )
}
