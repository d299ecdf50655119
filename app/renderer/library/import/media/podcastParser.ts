// Podcast episodes behind a link. Their address leads to a sound file, which becomes text later; since such files move,
// transcribing an episode resolves its link again.

import type { BookParser } from '../source.ts'
import { UNTITLED_EPISODE } from '../title.ts'
import { isOnHost } from '../web/webSites.ts'
import type { PodcastResolver, ResolvedEpisode } from './podcastResolver.ts'
import { rssPodcast } from './rssPodcast.ts'
import { xiaoyuzhouPodcast } from './xiaoyuzhouPodcast.ts'

const PODCAST_RESOLVERS: readonly PodcastResolver[] = [xiaoyuzhouPodcast, rssPodcast]
/** These sites give their audio only to their own programs. */
const UNSUPPORTED_HOSTS = ['podcasts.apple.com', 'spotify.com', 'podcasts.google.com', 'music.youtube.com']

export const podcastParser: BookParser = {
  supportedExtensions: [],
  supportsPage: ({ type, path }) => type === 'path' && (isPodcastEpisodeUrl(path) || isUnsupportedPodcastHost(path)),
  async quickParse({ path }) {
    const { title, podcastName, coverData, episodeUrl } = await resolvePodcastEpisode(path)
    return {
      title: title || UNTITLED_EPISODE,
      author: podcastName,
      language: '',
      coverData,
      toc: [],
      format: 'transcript',
      sourceUrl: episodeUrl,
    }
  },
}

export function isPodcastEpisodeUrl(link: string): boolean {
  return PODCAST_RESOLVERS.some((resolver) => resolver.isEpisodeUrl(link))
}

export async function resolvePodcastEpisode(link: string, title?: string): Promise<ResolvedEpisode> {
  const resolver = PODCAST_RESOLVERS.find((candidate) => candidate.isEpisodeUrl(link))
  if (resolver) return resolver.resolve(link, title)
  throw new Error(isUnsupportedPodcastHost(link) ? 'UNSUPPORTED_PODCAST_SOURCE' : 'NOT_A_PODCAST')
}

function isUnsupportedPodcastHost(link: string): boolean {
  return UNSUPPORTED_HOSTS.some((host) => isOnHost(link, host))
}
