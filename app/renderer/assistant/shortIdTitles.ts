// The model names sources and articles by their short ids, which mean nothing to the user. The chat shows their titles.

import { feedQueries } from '@quillmere/core/tools/feedQueries.ts'
import { useEffect } from 'react'
import { create } from 'zustand'
import { execute, select } from '../db/query.ts'
import { decodeHtmlEntities } from '../feeds/htmlEntities.ts'
import { useBookStore } from '../library/useBookStore.ts'

const SOURCE_ID = /^b_([\da-z-]{4,})$/i
const ARTICLE_ID = /^[\da-f]{8}$/i

/** The titles by the id in lower case. Null for an id that names no article: it may be a title after all. */
const useArticleTitles = create<Readonly<Record<string, string | null>>>()(() => ({}))

/**
 * Returns the title for a short id, and undefined for a text that is no known id. Articles are known once
 * `useTitlesOfIds` has looked for them.
 */
export function titleOfId(text: string): string | undefined {
  const prefix = SOURCE_ID.exec(text)?.[1]?.toLowerCase()
  if (prefix === undefined) return useArticleTitles.getState()[text.toLowerCase()] ?? undefined
  return useBookStore.getState().books.find(({ id }) => id.toLowerCase().startsWith(prefix))?.title
}

/** Looks for the articles among the texts, and draws the component again when they are found. */
export function useTitlesOfIds(texts: readonly string[]): void {
  const titles = useArticleTitles()
  const unknown = texts.map((text) => text.toLowerCase()).filter((id) => ARTICLE_ID.test(id) && !(id in titles))
  const key = unknown.join()
  useEffect(() => {
    for (const id of key.split(',').filter(Boolean)) void lookUp(id)
  }, [key])
}

async function lookUp(id: string): Promise<void> {
  const [item, another] = await feedQueries({ select, execute })
    .findFeedItemsByIdPrefix(id)
    .catch(() => [])
  useArticleTitles.setState({ [id]: item && !another ? decodeHtmlEntities(item.title) : null })
}
