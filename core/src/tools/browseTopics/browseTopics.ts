// The tool `browse_topics`: lists the user's material, searches it, reads one item and shows its relations. It only
// reads, and stores nothing between calls.

import type { UiLanguage } from '../../language.ts'
import {
  asString,
  ignoredArgsText,
  missingArgError,
  readActionArg,
  type ToolAction,
  type ToolArgs,
  type ToolResult,
  unusedArgs,
  withIgnored,
} from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { list } from './list.ts'
import { readOne } from './read.ts'
import { search } from './search.ts'
import { topicMap } from './topicMap.ts'
import { canonicalKind } from './vocabulary.ts'

/**
 * A new action also needs an entry in `BROWSE_ACTIONS` and `OLDER_TITLES`, a branch in `run` and,
 * if it has a required argument, an example.
 */
type Action = 'list' | 'search' | 'read' | 'map'

export const BROWSE_ACTIONS: readonly ToolAction<Action>[] = [
  {
    action: 'list',
    usage: {
      zh: '列清单：什么都不传 = 主题清单（status 可选），topic = 一个主题的全貌，kind = 全库这一类（offset 翻页）',
      en: 'list: nothing = all Topics (status optional), topic = everything in one Topic, kind = that kind across the library (page with offset)',
    },
  },
  {
    action: 'search',
    usage: {
      zh: '关键词找，必传 query，topic / kind 可选',
      en: 'keyword search; query required, topic / kind optional',
    },
  },
  {
    action: 'read',
    usage: {
      zh: '读一篇（原文或页面），必传 title，topic / kind / module / offset / max_chars 可选',
      en: 'read one source or page; title required, topic / kind / module / offset / max_chars optional',
    },
  },
  {
    action: 'map',
    usage: {
      zh: '以一篇为中心的关系图，必传 title，kind / hops 可选',
      en: 'relation graph around one item; title required, kind / hops optional',
    },
  },
]

/**
 * Shown in the error for a missing argument. `list` has no entry because it requires nothing.
 */
const EXAMPLES = {
  search: '{"action":"search","query":"注意力机制"}',
  read: '{"action":"read","title":"Attention Is All You Need"}',
  map: '{"action":"map","title":"Transformer"}',
}

/** Older names of `title` that outside clients may still use. */
const OLDER_TITLES = { list: [], search: [], read: ['page', 'book'], map: ['center'] }

const RENAMED = {
  zh: 'page / book 参数已改名 title，下次直接传 title。',
  en: 'The page / book parameters have been renamed to title; pass title next time.',
}

/**
 * Arguments without effect don't stop the call: the action runs, and the answer then names them.
 */
export async function browseTopics(args: ToolArgs, deps: ToolDeps): Promise<ToolResult> {
  const lang = await deps.uiLanguage()
  const action = readActionArg('browse_topics', args, BROWSE_ACTIONS, lang)
  // An argument may belong to `list` and still do nothing in this combination. With both `kind`
  // and `status` given, `status` is dropped here and so reported as ignored.
  const used = argsOf('browse_topics', action).filter((name) => action !== 'list' || hasEffectOnList(name, args))
  // The older names count as used, or a title sent as `page` would be both obeyed and reported as
  // ignored.
  const ignored = ignoredArgsText(action, unusedArgs(args, [...used, ...OLDER_TITLES[action]]), lang)
  const answer = await withIgnored(run(action, args, deps, lang), ignored)
  // A `read` without a title gets this far only if `page` or `book` supplied it, since `run`
  // throws otherwise. An older name in `map` is accepted without this hint.
  return action === 'read' && !asString(args.title).trim() ? { ...answer, renamed: pick(lang, RENAMED) } : answer
}

function run(action: Action, args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  if (action === 'list') return list(args, deps, lang)
  const example = EXAMPLES[action]
  // Returns the first value that isn't blank, with the current name before the older ones: `title`
  // wins over `page`, and `page` over `book`. It throws synchronously, which `browseTopics` turns
  // into a rejected promise because it is async.
  function required(name: string): string {
    const text = [name, ...OLDER_TITLES[action]].map((key) => asString(args[key]).trim()).find(Boolean)
    if (!text) throw missingArgError(action, name, example, lang)
    return text
  }
  if (action === 'search') return search(required('query'), args, deps, lang)
  if (action === 'read') return readOne(required('title'), args, deps, lang)
  return topicMap(required('title'), args, deps, lang)
}

/** Only the list of all topics can be narrowed by a status, and only that of one kind has pages. */
function hasEffectOnList(name: string, args: ToolArgs): boolean {
  const kind = canonicalKind(asString(args.kind).trim())
  // The kind "主题" asks for the list of all topics, just as no kind does, so it leaves `status` in
  // effect and `offset` without one.
  const isOfKind = kind !== '' && kind !== '主题'
  if (name === 'status') return !isOfKind && !asString(args.topic).trim()
  // Arguments other than `status` and `offset` always count as having an effect.
  return name !== 'offset' || isOfKind
}
