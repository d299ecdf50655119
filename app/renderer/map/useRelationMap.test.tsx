/*
 * Renders `useRelationMap` on the real stores and records each answer, so that a test can check
 * the renders on the way and not only the last one. The wiki has one topic, Lakes, that names two
 * books: Walden is in the library and "gone" is not. The index is read before a test begins, so
 * only the library is still to load when `open` mounts the hook. `open` returns once the hook no
 * longer reports loading, and `shown` then sums up the last answer.
 */
import { act, useMemo } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { updateIndexPage } from '../wiki/scan/scanWiki.ts'
import { topicFilesOf } from '../wiki/testing/testTopics.ts'
import { database, resetWiki, type TestWiki } from '../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { type RelationMapData, useRelationMap } from './useRelationMap.ts'

let wiki: TestWiki
let view: Root
/** What the hook returned at each render. */
let answers: RelationMapData[]

function View({ draft = '' }) {
  // A draft changes a copy of the index, while the store keeps the saved one. The hook compares
  // the two to decide `canPrune`.
  const index = useWikiIndexStore((state) => state.index)
  const shown = useMemo(() => (draft ? updateIndexPage(index, 'questions/Lakes.md', draft, 1) : index), [index, draft])
  answers.push(useRelationMap(shown))
  return null
}

const titlesIn = ({ graph }: RelationMapData) => graph.nodes.map(({ title }) => title)
const refresh = () => act(() => useWikiIndexStore.getState().refresh())

function shown() {
  const answer = answers.at(-1)
  return answer && { titles: titlesIn(answer), error: answer.error, canPrune: answer.canPrune }
}

/**
 * A new key mounts the hook again, which repeats its attempt to read the library. The same key
 * with another draft only renders it again.
 */
async function open(key = 'first', draft = ''): Promise<void> {
  act(() => view.render(<View key={key} draft={draft} />))
  while (answers.at(-1)?.loading) await act(() => new Promise((resolve) => setTimeout(resolve)))
}

beforeAll(() => i18n.changeLanguage('en'))
beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  wiki = await resetWiki(topicFilesOf({ Lakes: ['Walden', 'gone'] }), [{ id: 'Walden' }])
  // The store outlives a test. `loaded: false` makes the hook read the library afresh.
  useBookStore.setState({ books: [], loaded: false, error: null })
  await useWikiIndexStore.getState().refresh()
  answers = []
  view = createRoot(document.createElement('div'))
})
afterEach(() => act(() => view.unmount()))

test('no source is shown as missing while the library loads, and loading it again changes nothing', async () => {
  await open()
  expect(answers.map(titlesIn)).toEqual([[], ['Walden', 'Lakes']])
  await act(() => useBookStore.getState().loadBooks())
  // Still two answers: loading the library again did not even cause a render.
  expect([answers.length, shown()?.canPrune]).toEqual([2, true])
})

test('every source is unavailable after the library could not be read, until the map is opened again', async () => {
  vi.spyOn(database.connection, 'select').mockRejectedValue(new Error('locked'))
  await open()
  // Without a library nobody can tell which books are missing, so both stay on the map under the
  // substitute title, even Walden.
  expect(shown()).toEqual({
    titles: ['Book no longer available (gone)', 'Book no longer available (Walden)', 'Lakes'],
    error: i18n.t('map:relationMap.booksFailed'),
    canPrune: false,
  })
  vi.restoreAllMocks()
  await open('again')
  expect(shown()).toEqual({ titles: ['Walden', 'Lakes'], error: null, canPrune: true })
})

test('`canPrune` is false for a draft with other relations, an unreadable page, and another folder', async () => {
  await open('draft', '---\nbook_ids: [Walden, gone]\n---\nOnly more words.')
  expect(shown()?.canPrune).toBe(true)
  // The titles are those of the saved text, as "gone" is dropped anyway. Only the lost relation
  // makes `canPrune` false.
  await open('draft', '---\nbook_ids: [Walden]\n---\n')
  expect(shown()).toEqual({ titles: ['Walden', 'Lakes'], error: null, canPrune: false })

  await open()
  wiki.write('concepts/Mud.md', 'Mud remembers.')
  wiki.fail('wiki_read_file', 'concepts/Mud.md')
  await refresh()
  expect(shown()).toEqual({
    titles: ['Walden', 'Lakes'],
    error: i18n.t('map:relationMap.partialRead'),
    canPrune: false,
  })

  // The index still belongs to the folder before, so the graph is empty at once, without waiting
  // for a scan.
  act(() => useWikiStore.setState({ root: '/other' }))
  expect(shown()).toMatchObject({ titles: [], canPrune: false })
})
