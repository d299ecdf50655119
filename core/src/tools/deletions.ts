// Prevents a call from deleting more than it says. An argument without effect was most likely meant to limit the
// deletion: "delete the items of this feed that mention ice". So every function that deletes needs a permit, and only a
// call whose arguments all have an effect gets one.

import type { UiLanguage } from '../language.ts'
import { type ToolArgs, unusedArgsWithValue } from './args.ts'
import { joinNames, toolError } from './toolError.ts'

declare const isPermitted: unique symbol

/** Can only be created by `permitDeletion`. */
export interface DeletionPermit {
  readonly [isPermitted]: true
}

/** `used` are the arguments that say what is deleted. Throws if the call has any others. */
export function permitDeletion(args: ToolArgs, used: readonly string[], lang: UiLanguage): DeletionPermit {
  const unused = unusedArgsWithValue(args, [...used, 'confirm'])
  if (unused.length === 0) return {} as DeletionPermit
  const names = joinNames(lang, unused)
  throw toolError(lang, {
    zh: `这次调用会删东西，但用不上这些参数：${names}。忽略它们，删掉的可能比用户要的多，所以什么都没有删。先弄清要删的到底是哪些：参数多余就去掉再调一次，否则把要删的逐个点名。`,
    en: `This call deletes, but has no use for these parameters: ${names}. Ignoring them could delete more than the user wants, so nothing was deleted. Make sure what should go: drop the parameters if they are superfluous, otherwise name exactly the things to delete.`,
  })
}
