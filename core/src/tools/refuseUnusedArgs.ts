// Refuses a deletion, or a change of all of a topic, a feed or a category, if the call has arguments without effect.

import type { UiLanguage } from '../language.ts'
import { type ToolArgs, unusedArgsWithValue } from './args.ts'
import { joinNames, toolError } from './toolError.ts'

declare const isPermitted: unique symbol

/** Every function that deletes asks for one. Can only be created by `refuseUnusedArgs`. */
export interface DeletionPermit {
  readonly [isPermitted]: true
}

/**
 * Throws if the call has an argument besides `used`, since that was most likely meant to name a part: "delete the items
 * of this feed that mention ice". Call this before anything is deleted, and before all of a topic, a feed or a category
 * is changed.
 */
export function refuseUnusedArgs(args: ToolArgs, used: readonly string[], lang: UiLanguage): DeletionPermit {
  const unused = unusedArgsWithValue(args, [...used, 'confirm'])
  if (unused.length === 0) return {} as DeletionPermit
  const names = joinNames(lang, unused)
  throw toolError(lang, {
    zh: `这次调用用不上这些参数：${names}。它们可能是想只指其中一部分，忽略它们，改掉或删掉的可能比用户要的多，所以什么都没有动。参数多余就去掉再调一次，否则把要改、要删的逐个点名。`,
    en: `This call has no use for these parameters: ${names}. They may have been meant to name only a part, and ignoring them could change or delete more than the user wants, so nothing was done. Drop them if they are superfluous, otherwise name exactly the things to change or delete.`,
  })
}
