// Describes a tool call in the chat: what it does, and to what. The user judges the assistant by these words, so each
// action has its own, and one without words is shown by its own name.

import { asString, boolArg, type ToolArgs } from '@quillmere/core/tools/args.ts'
import { isUnsortedTopic } from '@quillmere/core/wiki/titleRules.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { i18n } from '../i18n/index.ts'
import type texts from '../i18n/texts/agent.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { titleOfRel } from '../wiki/paths.ts'

interface ToolStep {
  /** The words for the call, which can follow "Trying to" or "Couldn't". */
  label: string
  /** The names of the things that the call acts on. */
  target: string
}

/** The arguments that name what a call acts on. The first that is given counts. */
const TARGETS = (
  'name new_topics items item query pattern targets target feeds feed categories category titles title path command ' +
  'topics from_topic topic digest date'
).split(' ')
const IN_ATTACHMENT_FOLDER = /(?:^|[\\/])agent[\\/]attachments[\\/][^\\/]+[\\/](.+)$/
/** A page's path in the wiki. The tools' results name a page by it where the title could mean several. */
const PAGE_PATH = /^[^/\\:~.][^\\:]*\/[^/]+\.md$/i
const SOURCE_ID = /^b_([\da-z-]{4,})$/i
const ARTICLE_ID = /^[\da-f]{8}$/i

export function toolStep(tool: string, args: ToolArgs): ToolStep {
  const action = asString(args.action).trim().toLowerCase()
  const isDeletion = action === 'mark' && asString(args.status).trim().toLowerCase() === 'deleted'
  const key = [tool, isDeletion ? 'delete' : action].filter(Boolean).join('_') as keyof typeof texts.tool
  const label = i18n.exists(`agent:tool.${key}`) ? i18n.t(`agent:tool.${key}`) : action || tool
  const names = TARGETS.map((name) => namesIn(args[name])).find(({ length }) => length > 0) ?? []
  const destination = args.new_name ?? (action === 'move' ? args.topic : undefined)
  const targets = boolArg(args.all) ? i18n.t('agent:everything') : names.join(i18n.t('agent:nameSeparator'))
  return { label, target: [targets, ...namesIn(destination)].filter(Boolean).join(' → ') }
}

/** Returns the names in a text, in a list of texts, or in a list of objects with names. */
function namesIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(namesIn)
  if (typeof value === 'object' && value !== null) return 'name' in value ? namesIn(value.name) : []
  const [line = ''] = asString(value).trim().split(/\r?\n/)
  return line ? [inUserWords(line)] : []
}

/** The model reads the text that was taken out of an attached file; the user knows the file itself. */
function inUserWords(name: string): string {
  if (isUnsortedTopic(name)) return i18n.t('agent:unsorted')
  const attached = IN_ATTACHMENT_FOLDER.exec(name)?.[1]?.replace(/(\.[^.\\/]+)\.txt$/i, '$1')
  return attached ?? titleOfShortId(name) ?? (PAGE_PATH.test(name) ? titleOfRel(name) : name)
}

function titleOfShortId(text: string): string | undefined {
  const id = (SOURCE_ID.exec(text)?.[1] ?? text).toLowerCase()
  if (SOURCE_ID.test(text)) return useBookStore.getState().books.find((book) => book.id.startsWith(id))?.title
  return ARTICLE_ID.test(text)
    ? useInboxStore.getState().items.find((item) => item.id.startsWith(id))?.title
    : undefined
}
