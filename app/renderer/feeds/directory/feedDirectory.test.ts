/*
 * Checks the list of feeds that ships with the application, not a sample, so a bad entry in the
 * data fails here. Both forms are made once and shared: the full list, and the English one derived
 * from it by dropping feeds in other languages and then empty categories.
 */
import { MOVED_FEEDS } from '@quillmere/core/db/schema/v98_v107.ts'
import { expect, test } from 'vitest'
import { loadFeedDirectory, localizeFeedDirectory } from './feedDirectory.ts'

const shipped = loadFeedDirectory()
const english = localizeFeedDirectory(shipped, 'en')

test('every entry has a web address of its own', () => {
  const urls = shipped.categories.flatMap(({ feeds }) => feeds.map(({ url }) => url))
  // An address is also reported when it occurs earlier in the list: `indexOf` then gives a smaller
  // place.
  expect(urls.filter((url, place) => !/^https?:$/.test(new URL(url).protocol) || urls.indexOf(url) < place)).toEqual([])
})

test('every category suggests at least five feeds, in both languages', () => {
  expect([...shipped.categories, ...english.categories].filter(({ feeds }) => feeds.length < 5)).toEqual([])
})

test('an English interface shows nothing Chinese, and loses only the Chinese categories', () => {
  const shown = english.categories.flatMap((category) => [category, ...category.feeds])
  expect(shown.map(({ title, desc }) => title + desc).filter((text) => /\p{sc=Han}/u.test(text))).toEqual([])
  const kept = new Set(english.categories.map(({ id }) => id))
  expect(shipped.categories.map(({ id }) => id).filter((id) => !kept.has(id))).toEqual(['zh-blogs', 'zh-media'])
})

test('feeds that an upgrade has moved still show as followed', () => {
  const urls = english.categories.find(({ id }) => id === 'ai')?.feeds.map(({ url }) => url)
  // The new addresses must all be in this category, which may hold others too.
  expect(urls).toEqual(expect.arrayContaining(MOVED_FEEDS.map(({ to }) => to)))
})
