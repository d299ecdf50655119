// The kinds of wiki pages. The folder of a page decides which kind it is.

import { CONCEPTS_DIR, ENTITIES_DIR, EXCERPTS_DIR, LEGACY_SOURCES_DIR, OUTPUTS_DIR, QUESTIONS_DIR } from './folders.ts'

/** Topic pages are of the type "question", summaries "output"; "source" is the older form of a summary. */
export type WikiPageType = 'question' | 'source' | 'excerpt' | 'concept' | 'entity' | 'output'
export type KnowledgeKind = 'concept' | 'entity'

/** The pages that a topic can own. Their header names the topic. */
export const MEMBER_PAGE_TYPES = ['output', 'concept', 'entity'] as const satisfies readonly WikiPageType[]

export const PAGE_FOLDERS: ReadonlyArray<{ folder: string; type: WikiPageType }> = [
  { folder: QUESTIONS_DIR, type: 'question' },
  { folder: LEGACY_SOURCES_DIR, type: 'source' },
  { folder: EXCERPTS_DIR, type: 'excerpt' },
  { folder: CONCEPTS_DIR, type: 'concept' },
  { folder: ENTITIES_DIR, type: 'entity' },
  { folder: OUTPUTS_DIR, type: 'output' },
]

/** If two pages have the same name, a link means the one whose kind comes first here. */
export const PAGE_TYPE_ORDER: readonly WikiPageType[] = PAGE_FOLDERS.map(({ type }) => type)

export function ownedByTopic({ type }: { type: string }): boolean {
  return MEMBER_PAGE_TYPES.some((owned) => owned === type)
}

/** Returns true for concepts and entities. All topics can use such a page, whichever owns it. */
export function isKnowledgeType(type: string | null | undefined): type is KnowledgeKind {
  return type === 'concept' || type === 'entity'
}

export const comparePaths = new Intl.Collator().compare
