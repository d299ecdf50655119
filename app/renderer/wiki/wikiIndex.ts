// The pages of the wiki folder as the interface knows them.

export type WikiPageType = 'question' | 'excerpt' | 'concept' | 'entity' | 'output'

/** Where two pages of one name compete, the earlier kind wins. */
export const PAGE_TYPE_ORDER: readonly WikiPageType[] = ['question', 'excerpt', 'concept', 'entity', 'output']

/** As the pages spell it: to research, in progress, done for now. */
export type TopicStatus = '未解答' | '部分回答' | '已回答'

export interface WikiPageEntry {
  /** The page's path inside the folder. */
  rel: string
  /** Topic pages are of the type "question". */
  type: WikiPageType
  title: string
  status: TopicStatus
  /** The topic that the page names, as written. */
  topic: string | null
  bookIds: readonly string[]
  mtimeMs: number | null
}

export interface WikiIndex {
  byRel: ReadonlyMap<string, WikiPageEntry>
  /** Sorted by title. */
  byType: Readonly<Record<WikiPageType, readonly WikiPageEntry[]>>
}

export function emptyWikiIndex(): WikiIndex {
  return { byRel: new Map(), byType: { question: [], excerpt: [], concept: [], entity: [], output: [] } }
}
