// How the interface shows what a topic page says about its progress.

import type { TopicStatus as RingStatus } from '../../ui/index.ts'
import type { TopicStatus } from '../wikiIndex.ts'

export const TOPIC_STATUS_RINGS: Record<TopicStatus, RingStatus> = {
  部分回答: 'partial',
  未解答: 'open',
  已回答: 'answered',
}
