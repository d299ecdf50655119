// The directory of suggested feeds that comes with the application. Load it with `import()`: it carries the whole list.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { currentUiLanguage } from '../../i18n/index.ts'
import type { FeedDirectory } from './directoryTypes.ts'
import { SUGGESTED_FEEDS } from './suggestedFeeds.ts'

/** Returns every entry, described in Chinese. */
export function loadFeedDirectory(): FeedDirectory {
  return SUGGESTED_FEEDS
}

export function loadLocalizedFeedDirectory(): FeedDirectory {
  return localizeFeedDirectory(loadFeedDirectory(), currentUiLanguage())
}

/** An English interface lists no Chinese feeds, and no category that has only those. */
export function localizeFeedDirectory(directory: FeedDirectory, language: UiLanguage): FeedDirectory {
  if (language === 'zh') return directory
  const categories = directory.categories.map((category) => ({
    ...category,
    title: category.titleEn ?? category.title,
    desc: category.desc && (category.descEn ?? category.desc),
    feeds: category.feeds
      .filter(({ lang }) => lang === 'en')
      .map((entry) => ({ ...entry, desc: entry.descEn ?? entry.desc })),
  }))
  return { ...directory, categories: categories.filter(({ feeds }) => feeds.length > 0) }
}
