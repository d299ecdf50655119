// A feed's icon, or the first character of its title where it has none.

import type { Feed } from '../feeds/feed.ts'

export interface FeedIconProps {
  feed: Pick<Feed, 'title' | 'iconDataUrl'> | undefined
  /** The width and height in pixels. */
  size?: number
}

export function FeedIcon({ feed, size = 16 }: FeedIconProps) {
  const box = { width: size, height: size }
  if (feed?.iconDataUrl) {
    return <img src={feed.iconDataUrl} alt="" style={box} className="shrink-0 rounded-badge object-cover" />
  }
  const [initial = '?'] = feed?.title.trim() ?? ''
  return (
    <span
      aria-hidden="true"
      style={{ ...box, fontSize: Math.round(size * 0.64) }}
      className="grid shrink-0 select-none place-items-center overflow-clip rounded-badge bg-press font-sans font-semibold text-ink-2 leading-none"
    >
      {initial}
    </span>
  )
}
