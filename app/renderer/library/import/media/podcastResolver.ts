// What each podcast site provides: the way from a link to an episode.

export interface ResolvedEpisode {
  /** The link under which the episode is stored. */
  episodeUrl: string
  audioUrl: string
  /** May be empty. */
  title: string
  podcastName: string
  /** A data URL. */
  coverData: string | null
}

export interface PodcastResolver {
  isEpisodeUrl(link: string): boolean
  /**
   * A link to a whole podcast stands for its newest episode, or for the one that is in the library under `title`.
   * A failure's message begins with its code.
   */
  resolve(link: string, title?: string): Promise<ResolvedEpisode>
}
