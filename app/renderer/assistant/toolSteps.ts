// Describes a tool call in the chat: what it does, and to what. The user judges the assistant by these words, so a call
// that is not in the table is shown by its own name, never by that of a harmless neighbour.

import { asString, boolArg, isGiven, isHttpUrl, type ToolArgs } from '@quillmere/core/tools/args.ts'
import { UNCATEGORIZED } from '@quillmere/core/tools/checkFeeds/categories.ts'
import { isDigestKind } from '@quillmere/core/tools/editPage/pageKinds.ts'
import { isUnsortedTopic, UNSORTED_TOPIC } from '@quillmere/core/wiki/titleRules.ts'
import { i18n } from '../i18n/index.ts'
import type texts from '../i18n/texts/agent.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { titleOfId } from './shortIdTitles.ts'

interface ToolStep {
  /** The words for the call, which can follow "Trying to" or "Couldn't". */
  label: string
  /** The names of the things that the call acts on. */
  targets: string[]
  /** The place to which the things are moved, or their new name. */
  destination: string
}

interface Objects {
  /** The arguments that name what the call acts on. The tool ignores all others, so they are not shown. */
  on?: readonly string[]
  to?: string
}

type Wording = Objects & ({ text: keyof typeof texts.tool } | { counted: keyof typeof texts.toolOnSeveral })
type Rule = Wording | ((args: ToolArgs) => Wording)

const IN_ATTACHMENT_FOLDER = /(?:^|[\\/])agent[\\/]attachments[\\/][^\\/]+[\\/](.+)$/
/** A page's path in the wiki. The tools' results name a page by it where the title could mean several. */
const PAGE_PATH = /^[^/\\:~.][^\\:]*\/[^/]+\.md$/i
const TOPICS = ['topics', 'topic']
const FEED_SCOPE = ['all', 'categories', 'category', 'feeds', 'feed']

const ACTIONS: Readonly<Record<string, Readonly<Record<string, Rule>>>> = {
  check_feeds: {
    list: { text: 'checkFeeds', on: ['query', 'categories', 'category', 'feeds', 'feed'] },
    read: ({ digest }) => {
      if (!isGiven(digest)) return { text: 'readArticle', on: ['item'] }
      return { text: 'readBriefing', on: keyOf(digest) === 'latest' ? [] : ['digest'] }
    },
  },
  manage_feeds: {
    list: { text: 'listFeeds', on: ['query', 'category'] },
    follow: { counted: 'followFeeds', on: ['targets', 'target'], to: 'category' },
    unfollow: { text: 'unfollowFeeds', on: FEED_SCOPE },
    update: changeOfFeeds,
    mark: ({ status }) => ({
      text: keyOf(status) === 'deleted' ? 'deleteArticles' : 'markArticlesSeen',
      on: ['items', ...FEED_SCOPE],
    }),
  },
  browse_topics: {
    list: { text: 'browseTopics', on: ['topic'] },
    search: { text: 'searchTopics', on: ['query', 'topic'] },
    read: { text: 'readFromTopic', on: ['title'] },
    map: { text: 'readMap', on: ['title'] },
  },
  manage_topics: {
    create: creationOfTopics,
    rename: { text: 'renameTopic', on: ['topic'], to: 'new_name' },
    set_status: { counted: 'setTopicStatus', on: TOPICS },
    delete: { counted: 'deleteTopics', on: TOPICS },
    move: moveIntoTopic,
  },
  edit_page: {
    create: ({ kind }) =>
      isDigestKind(kind) ? { text: 'writeBriefing', on: ['date'] } : { text: 'writePage', on: ['title'] },
    edit: ({ rewrite, title }) => ({ text: boolArg(rewrite) ? 'rewritePage' : 'editPage', on: [titleArg(title)] }),
    delete: ({ title }) => ({ counted: 'deletePages', on: [titleArg(title), 'titles'] }),
  },
}

const TOOLS: Readonly<Record<string, Wording>> = {
  get_app_context: { text: 'getAppContext' },
  read: { text: 'read', on: ['path'] },
  ls: { text: 'ls', on: ['path'] },
  grep: { text: 'grep', on: ['pattern', 'path'] },
  find: { text: 'find', on: ['pattern', 'path'] },
  bash: { text: 'bash', on: ['command'] },
}

export function toolStep(tool: string, args: ToolArgs): ToolStep {
  const action = keyOf(args.action)
  const actions = ownOf(ACTIONS, tool)
  const rule = actions ? ownOf(actions, action) : ownOf(TOOLS, tool)
  if (!rule) return { label: action || tool, targets: targetsIn(args, Object.keys(args)), destination: '' }

  const wording = typeof rule === 'function' ? rule(args) : rule
  const targets = targetsIn(args, wording.on ?? [])
  const label =
    'text' in wording
      ? i18n.t(`agent:tool.${wording.text}`)
      : i18n.t(`agent:toolOnSeveral.${wording.counted}`, { count: Math.max(1, targets.length) })
  return { label, targets, destination: targetsIn(args, wording.to ? [wording.to] : []).join() }
}

function changeOfFeeds(args: ToolArgs): Wording {
  const ofFeeds = { text: 'changeFeeds', on: ['all', 'categories', 'feeds'], to: 'category' } as const
  const isOfFeeds = targetsIn(args, ['all', 'feeds', 'paused', 'interval', 'title']).length > 0
  if (isOfFeeds) return ofFeeds
  if (boolArg(args.delete_category)) return { text: 'deleteFeedCategories', on: ['categories', 'category'] }
  return isGiven(args.categories) ? ofFeeds : { text: 'changeFeedCategory', on: ['category'], to: 'new_name' }
}

function creationOfTopics({ items }: ToolArgs): Wording {
  const names = textsIn(items)
  if (names.length === 0) return { counted: 'createTopics', on: ['name', 'new_topics'] }
  return { text: names.some(isHttpUrl) ? 'createTopicOfLinks' : 'createTopicOfItems', on: ['items'], to: 'name' }
}

function moveIntoTopic(args: ToolArgs): Wording {
  const target = { on: ['from_topic', 'items'], to: 'topic' }
  if (textsIn(args.items).some(isHttpUrl)) return { text: 'fetchIntoTopic', ...target }
  if (targetsIn(args, ['from_topic']).length > 0)
    return { text: boolArg(argOf(args, 'with_pages')) ? 'mergeTopic' : 'moveTopic', ...target }
  const leaves = isUnsortedTopic(asString(args.topic))
  return leaves ? { counted: 'takeOutOfTopic', on: ['items'] } : { counted: 'putIntoTopic', ...target }
}

/** Returns the name of the argument that holds the page's title. The tool still accepts the older name, `page`. */
function titleArg(title: unknown): string {
  return isGiven(title) ? 'title' : 'page'
}

/** Returns an argument, whose name the tools accept in snake_case and in camelCase. */
function argOf(args: ToolArgs, name: string): unknown {
  return args[name] ?? args[name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())]
}

function targetsIn(args: ToolArgs, names: readonly string[]): string[] {
  const everything = names.includes('all') && boolArg(args.all) ? [i18n.t('agent:everything')] : []
  const named = names.filter((name) => name !== 'all' && name !== 'action')
  // Two pages or sources may have the same title, and both count.
  const texts = new Set(named.flatMap((name) => textsIn(argOf(args, name))))
  return [...everything, ...[...texts].map(inUserWords)]
}

/** Returns the texts in a text, in a list of texts, or the names in a list of objects. */
function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn)
  if (typeof value === 'object' && value !== null) return 'name' in value ? textsIn(value.name) : []
  const text = typeof value === 'number' ? String(value) : asString(value).trim()
  return text ? [text] : []
}

function inUserWords(text: string): string {
  if (text === UNSORTED_TOPIC) return i18n.t('agent:unsorted')
  if (text === UNCATEGORIZED) return i18n.t('agent:uncategorized')
  return attachedName(text) ?? titleOfId(text) ?? (PAGE_PATH.test(text) ? titleOfRel(text) : text)
}

/**
 * Returns the name of the attached file, which the user knows, for the text that was taken out of it and that the model
 * reads.
 */
function attachedName(path: string): string | undefined {
  return IN_ATTACHMENT_FOLDER.exec(path)?.[1]?.replace(/(\.[^.\\/]+)\.txt$/i, '$1')
}

function keyOf(value: unknown): string {
  return asString(value).trim().toLowerCase()
}

/**
 * Returns an own entry of the table: the model writes the names, and one such as "constructor" must not be found on the
 * prototype.
 */
function ownOf<T>(table: Readonly<Record<string, T>>, name: string): T | undefined {
  return Object.hasOwn(table, name) ? table[name] : undefined
}
