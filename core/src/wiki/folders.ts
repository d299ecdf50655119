// The names of folders and files that have a meaning in a wiki folder.

/** The setting that holds the path of the folder that the user has chosen. */
export const WIKI_ROOT_KEY = 'wiki_root'

export const QUESTIONS_DIR = 'questions'
/** Summaries of single sources, an older kind of page. */
export const LEGACY_SOURCES_DIR = 'sources'
export const EXCERPTS_DIR = 'excerpts'
export const CONCEPTS_DIR = 'concepts'
export const ENTITIES_DIR = 'entities'
/** The folders that every wiki has. */
export const SEED_DIRS = [QUESTIONS_DIR, LEGACY_SOURCES_DIR, EXCERPTS_DIR, CONCEPTS_DIR, ENTITIES_DIR]
/** The folder for the user's summaries, which have no sub-folders. It is created with the first summary. */
export const OUTPUTS_DIR = '输出'

/** The guide, which tells agents that edit the folder how it is organised. */
export const GUIDE_REL = 'CLAUDE.md'
/** The topic-intro file: one line for each topic, saying what it is about. */
export const TOPIC_INTRO_REL = '主题介绍.md'

/** The field `format` of a topic's native document. */
export const NATIVE_TOPIC_FORMAT = 'quillmere-topic'
export const NATIVE_TOPIC_SUFFIX = '.tiptap.json'

/** Returns the path of a topic's native document, which replaces the markdown; null for pages of other kinds. */
export function topicNativeRel(rel: string): string | null {
  return rel.startsWith(`${QUESTIONS_DIR}/`) && /\.md$/i.test(rel) ? rel.slice(0, -3) + NATIVE_TOPIC_SUFFIX : null
}
