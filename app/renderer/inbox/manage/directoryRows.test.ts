/*
 * Checks `filterDirectory` against three suggested feeds in two categories. Each case names only
 * the filters it changes, laid over the defaults, and the addresses expected in order. Tides is
 * the one followed feed, so the default status leaves it out.
 */
import { expect, test } from 'vitest'
import type { FeedDirectoryCategory } from '../../feeds/directory/directoryTypes.ts'
import { testFeed } from '../../feeds/testing/testFeeds.ts'
import { type DirectoryFilters, defaultDirectoryFilters, filterDirectory } from './directoryRows.ts'

const categories: FeedDirectoryCategory[] = [
  {
    id: 'water',
    title: 'Water',
    desc: '',
    feeds: [
      { title: 'Lakes', url: 'lakes', lang: 'en', desc: 'Ice and reeds', tags: ['guarded', 'paywall'] },
      { title: 'Tides', url: 'tides', lang: 'en', desc: '' },
    ],
  },
  { id: 'print', title: 'Print', desc: '', feeds: [{ title: '活字', url: 'type', lang: 'zh', desc: '' }] },
]

// ' WATER ' finds both feeds through their category's title. 'ice reeds' finds none, as 'Ice and
// reeds' does not contain that exact phrase.
test.each<[Partial<DirectoryFilters>, string[]]>([
  [{}, ['lakes', 'type']],
  [{ status: 'subscribed' }, ['tides']],
  [{ status: 'all', q: ' WATER ' }, ['lakes', 'tides']],
  [{ q: 'ice and' }, ['lakes']],
  [{ q: 'ice reeds' }, []],
  [{ hide: ['paywall'] }, ['type']],
  [{ lang: 'en' }, ['lakes']],
  [{ categoryIds: ['print'] }, ['type']],
])('the directory lists the feeds that match the filter %j', (filters, urls) => {
  const followed = new Map([['tides', testFeed({ id: 'tides' })]])
  const rows = filterDirectory(categories, followed, { ...defaultDirectoryFilters, ...filters })
  expect(rows.map(({ entry }) => entry.url)).toEqual(urls)
})
