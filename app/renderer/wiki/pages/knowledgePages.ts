// Concept and entity pages: whether a name may be given to a new one, and its creation.

import { bookCitationText } from '@quillmere/core/wiki/bookLinks.ts'
import { CONCEPTS_DIR, ENTITIES_DIR } from '@quillmere/core/wiki/folders.ts'
import type { KnowledgeKind } from '@quillmere/core/wiki/pageTypes.ts'
import { ILLEGAL_TITLE_CHARS, isReservedPageName, NAME_MAX, pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import { i18n } from '../../i18n/index.ts'
import { setPageTopic } from '../format/frontmatter.ts'
import { distinctIds } from '../format/pageMeta.ts'
import { INDEXED_PAGE_TYPES, type IndexedPageType, type WikiIndex, type WikiPageEntry } from '../wikiIndex.ts'
import { seedWiki } from '../wikiService.ts'
import { formatDay } from './pageDates.ts'
import { createPage, type NewPageAttribution } from './pageWrites.ts'

/**
 * The answer to a name that the user typed. `name` is trimmed; `message` tells the user what will happen, or why
 * nothing can.
 */
export type KnowledgeNameVerdict = { name: string; message: string } & (
  | { state: 'empty' | 'invalid' | 'new' }
  | { state: 'exists'; hit: WikiPageEntry }
  | { state: 'taken'; owner: { label: string; title: string } }
)

export interface NewKnowledgePage {
  kind: KnowledgeKind
  name: string
  topicTitle?: string | null | undefined
  attribution?: NewPageAttribution | undefined
  bookIds?: readonly string[] | undefined
  body?: string | undefined
}

/** The labels are looked up at each use, so that they follow the language. */
export const KNOWLEDGE_LABEL: Readonly<Record<KnowledgeKind, string>> = {
  get concept() {
    return i18n.t('topics:pageKind.concept')
  },
  get entity() {
    return i18n.t('topics:pageKind.entity')
  },
}

export function checkKnowledgeName(index: WikiIndex, kind: KnowledgeKind, proposed: string): KnowledgeNameVerdict {
  const name = proposed.trim()
  if (name === '') return { state: 'empty', name, message: i18n.t('topics:knowledgeName.empty') }
  const objection = objectionTo(name)
  if (objection) return { state: 'invalid', name, message: objection }

  const key = pageNameKey(name)
  const namesake = (type: IndexedPageType) => index.byType[type].find(({ title }) => pageNameKey(title) === key)
  const hit = namesake(kind)
  if (hit) {
    const message = i18n.t('topics:knowledgeName.exists', { label: KNOWLEDGE_LABEL[kind], title: hit.title })
    return { state: 'exists', name, message, hit }
  }
  for (const type of INDEXED_PAGE_TYPES) {
    const title = namesake(type)?.title
    if (title === undefined) continue
    const label = i18n.t(`topics:pageKind.${type}`)
    const message = i18n.t('topics:knowledgeName.taken', { label: label.toLowerCase(), title })
    return { state: 'taken', name, message, owner: { label, title } }
  }
  const label = KNOWLEDGE_LABEL[kind].toLowerCase()
  return { state: 'new', name, message: i18n.t('topics:knowledgeName.new', { label, name }) }
}

/** Creates a page whose name the caller has checked, and returns its path. Fails when the page exists. */
export async function createKnowledgePage(root: string, page: NewKnowledgePage): Promise<string> {
  const { kind, name, topicTitle, attribution, bookIds, body } = page
  const rel = knowledgeRelOf(kind, name)
  await seedWiki(root)
  const head = knowledgePageContent(topicTitle, bookIds)
  await createPage(root, rel, { content: body ? `${head.trimEnd()}\n\n${body}` : head, attribution })
  return rel
}

export function knowledgeRelOf(kind: KnowledgeKind, name: string): string {
  return `${kind === 'concept' ? CONCEPTS_DIR : ENTITIES_DIR}/${name.trim()}.md`
}

export function knowledgePageContent(
  topicTitle?: string | null,
  bookIds: readonly string[] = [],
  date = new Date(),
): string {
  const head = `---\ncreated_at: ${formatDay(date)}\n---\n\n`
  const references = bookReferencesLine(bookIds)
  return (topicTitle?.trim() ? setPageTopic(head, topicTitle) : head) + (references && `${references}\n`)
}

/** Returns one line that cites each of the sources once. */
export function bookReferencesLine(bookIds: readonly string[]): string {
  return distinctIds(bookIds)
    .map((id) => bookCitationText(id))
    .join(' ')
}

function objectionTo(name: string): string | null {
  if (ILLEGAL_TITLE_CHARS.test(name) || name.startsWith('.')) return i18n.t('topics:knowledgeName.illegal')
  if ([...name].length > NAME_MAX) return i18n.t('topics:knowledgeName.tooLong', { max: NAME_MAX })
  return isReservedPageName(name) ? i18n.t('topics:knowledgeName.reserved') : null
}
