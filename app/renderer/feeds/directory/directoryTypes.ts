// The form of the directory of suggested feeds. Titles and descriptions are Chinese unless their name ends in "En".

import type { UiLanguage } from '@quillmere/core/language.ts'

export interface FeedDirectory {
  version: number
  /** YYYY-MM-DD. */
  updatedAt: string
  categories: readonly FeedDirectoryCategory[]
}

export interface FeedDirectoryCategory {
  /** The id is the same in both languages. */
  id: string
  title: string
  titleEn?: string
  desc: string
  descEn?: string
  feeds: readonly FeedDirectoryEntry[]
}

export interface FeedDirectoryEntry {
  /** The feed's own name, in its own language. */
  title: string
  url: string
  /** The language of the feed's content. */
  lang: UiLanguage
  desc: string
  descEn?: string
  tags?: readonly DirectoryTag[]
}

/** Each tag has a label and a hint under `feeds:discover.tags`. */
export type DirectoryTag = 'paywall' | 'frequent' | 'wechat' | 'guarded' | 'unverified'
