// Recognises YouTube videos by the addresses that people copy: watch pages, short links and shorts.

export const YOUTUBE_VIDEO_ID_PATTERN = /^[A-Za-z0-9_-]{11}$/

const HOST = 'youtube.com'
const SHORT_LINK_HOST = 'youtu.be'

/** Returns the id of the video, or null for any other address. */
export function youtubeVideoId(address: string | null | undefined): string | null {
  const url = URL.parse(address ?? '')
  if (!url || !/^https?:$/.test(url.protocol)) return null
  const id = idIn(url)
  return id && YOUTUBE_VIDEO_ID_PATTERN.test(id) ? id : null
}

function idIn({ hostname, pathname, searchParams }: URL): string | null | undefined {
  const host = hostname.replace(/^www\./, '')
  if (host === SHORT_LINK_HOST) return pathname.split('/').find(Boolean)
  if (host !== HOST) return null
  if (pathname === '/watch') return searchParams.get('v')
  return pathname.startsWith('/shorts/') ? pathname.split('/')[2] : null
}
