// Finds out whether the uploader of a video lets other sites play it.

import { invoke, isDesktop, platformFetch } from '../../platform/index.ts'
import { serviceAddress } from '../../platform/services.ts'

/** True if other sites may play the video; null when that cannot be found out. */
type Answer = boolean | null

const answers = new Map<string, Promise<Answer>>()

/** Returns whether other sites may play the video. Asks once for each, until the interface starts again. */
export function checkYoutubeEmbeddable(videoId: string): Promise<Answer> {
  const answer = answers.get(videoId) ?? ask(videoId).catch(() => null)
  answers.set(videoId, answer)
  return answer
}

async function ask(videoId: string): Promise<Answer> {
  if (isDesktop()) return invoke('check_youtube_embeddable', { videoId })
  const site = serviceAddress('youtube')
  const { status } = await platformFetch(`${site}/oembed?url=${site}/watch?v=${videoId}&format=json`)
  return { 200: true, 401: false }[status] ?? null
}
