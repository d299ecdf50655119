// Creates topic pages. A new topic is a native document without a body of its own: its writing goes into summaries.

import { NATIVE_TOPIC_FORMAT, QUESTIONS_DIR } from '@quillmere/core/wiki/folders.ts'
import { ILLEGAL_TITLE_CHARS, isUnsortedTopic, NAME_BYTES_MAX, pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { setQuestionBookIds } from '../format/frontmatter.ts'
import { type NativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { formatDay } from '../pages/pageDates.ts'
import { createPage } from '../pages/pageWrites.ts'
import { pageTypeOfRel, type TopicStatus, type WikiIndex } from '../wikiIndex.ts'
import { seedWiki } from '../wikiService.ts'
import { addTopicIntro } from './topicIntro.ts'

export interface NewTopicOptions {
  /** False if the folder has just been seeded. */
  seed?: boolean | undefined
  /** The topic's line in the topic-intro file. */
  intro?: string | undefined
}

/** Returns whether the title can be the name of the page's file. */
export function isValidTopicTitle(title: string): boolean {
  return title.trim() !== '' && !title.startsWith('.') && !ILLEGAL_TITLE_CHARS.test(title)
}

export function titleRuleMessage(): string {
  return i18n.t('topics:errors.titleRule')
}

/** Returns why no topic can have this title, in words for the user; null when one can. */
export function topicTitleObjection(title: string): string | null {
  if (!isValidTopicTitle(title)) return titleRuleMessage()
  if (new TextEncoder().encode(title).length > NAME_BYTES_MAX) return i18n.t('topics:errors.titleTooLong')
  if (isUnsortedTopic(title)) return i18n.t('topics:errors.titleMeansUnsorted')
  // A file with the guide's name is no page in any folder: the topic would vanish from every list.
  return pageTypeOfRel(topicRelOf(title)) === null ? i18n.t('topics:knowledgeName.reserved') : null
}

/**
 * Returns in words for the user that another page has the title already, or null if none has. A topic may not take a
 * concept's name: the links that meant the concept would lead to the topic, and follow its next rename.
 */
export function topicNameTaken(index: WikiIndex, title: string, rel: string): string | null {
  const others = [...index.byRel.values()].filter((page) => page.rel !== rel)
  if (others.some((page) => page.type === 'question' && page.title === title))
    return i18n.t('topics:errors.topicNameTaken', { title })
  const isTaken = others.some((page) => page.type !== 'question' && pageNameKey(page.title) === pageNameKey(title))
  return isTaken ? i18n.t('topics:errors.pageNameTaken', { title }) : null
}

export function topicRelOf(title: string): string {
  return `${QUESTIONS_DIR}/${title}.md`
}

/** Creates a topic page that lists these sources, and returns its path. Fails when the topic exists. */
export async function createTopicFile(
  root: string,
  title: string,
  status: TopicStatus,
  bookIds: readonly string[] = [],
  { seed = true, intro }: NewTopicOptions = {},
): Promise<string> {
  const objection = topicTitleObjection(title)
  if (objection !== null) throw new Error(objection)
  const rel = topicRelOf(title)
  if (seed) await seedWiki(root)
  await createPage(root, rel, { content: topicFileContent(status, bookIds) })
  await introduceTopic(root, title, intro)
  return rel
}

/**
 * Adds the topic's line to the topic-intro file and returns it, or null if there is none. Never fails: a topic does
 * without its line, and a notice hands the words back to the user.
 */
export async function introduceTopic(root: string, title: string, intro = ''): Promise<string | null> {
  if (intro.trim() === '') return null
  function handBack(reason: 'introExists' | 'introNotSaved'): null {
    toast.warning(i18n.t(`topics:errors.${reason}`, { title }), {
      description: intro,
      duration: Infinity,
      cancel: { label: i18n.t('topics:errors.gotIt'), onClick() {} },
    })
    return null
  }
  try {
    return (await addTopicIntro(root, title, intro)) ?? handBack('introExists')
  } catch (error) {
    console.warn('[createTopic] failed to add topic intro, skipped:', title, error)
    return handBack('introNotSaved')
  }
}

export function topicFileContent(status: TopicStatus, bookIds: readonly string[] = []): string {
  return setQuestionBookIds(serializeNativeTopicDoc(newTopicDocument(status)), bookIds)
}

export function newTopicDocument(status: TopicStatus): NativeTopicDoc {
  return {
    format: NATIVE_TOPIC_FORMAT,
    version: 1,
    head: `---\nstatus: ${status}\ncreated_at: ${formatDay()}\nbook_ids: []\n---\n`,
    doc: { type: 'doc', content: [{ type: 'paragraph' }] },
    noResearchNote: true,
  }
}
