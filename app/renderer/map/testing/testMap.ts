// For tests: the relation map of a few pages, with every source that they name in the library.

import { buildRelationMap, type RelationMap, relationMapBookIds } from '../../wiki/relationMap.ts'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'

/** `pages` holds the fields of each page by its path. A source's title is its id. */
export function testMap(pages: Record<string, Partial<WikiPageEntry>>): RelationMap {
  const index = testIndex(...Object.entries(pages).map(([rel, fields]) => testEntry(rel, fields)))
  const books = relationMapBookIds(index).map((id) => ({ id, title: id }))
  return buildRelationMap(index, books)
}
