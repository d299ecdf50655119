// The data and helper functions that the actions of `browse_topics` share.

import type { UiLanguage } from '../../language.ts'
import { asString, formatArg, type ToolArgs } from '../args.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { loadWorld, resolveTopic, type TopicScope, type TopicWorld } from './topicWorld.ts'

export interface Browsing {
  args: ToolArgs
  deps: ToolDeps
  lang: UiLanguage
  world: TopicWorld
  isDetailed: boolean
}

export async function startBrowsing(args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<Browsing> {
  return {
    args,
    deps,
    lang,
    world: await loadWorld(deps, deps.listWikiPages),
    isDetailed: formatArg(args) === 'detailed',
  }
}

/** Returns undefined if the call names no topic. Throws if the named topic does not exist. */
export function askedScope({ args, world, lang }: Browsing): TopicScope | undefined {
  const name = asString(args.topic).trim()
  return name ? resolveTopic(name, world, lang) : undefined
}

/** Joins complete sentences, leaving out undefined ones. */
export function joinNotes(lang: UiLanguage, ...notes: Array<string | undefined>): string {
  return notes.filter(Boolean).join(pick(lang, { zh: '', en: ' ' }))
}

/** Adds the full stop that the notes about shortened lists and texts do not have. */
export function asSentence(lang: UiLanguage, note: string | undefined): string | undefined {
  return note && note + pick(lang, { zh: '。', en: '.' })
}

/** Sorts groups by size, the largest first. */
export function bySize<Item>(groups: ReadonlyMap<string, Item[]>): Array<[name: string, items: Item[]]> {
  return [...groups].sort(([aName, a], [bName, b]) => b.length - a.length || aName.localeCompare(bName))
}
