// The data that every action of `edit_page` gets: the call's arguments, its language, and a snapshot of the wiki.

import type { UiLanguage } from '../../language.ts'
import { asStringArray, requiredArg, type ToolArgs } from '../args.ts'
import { notCommittedNote } from '../history.ts'
import { pagesToChange } from '../pagesToChange.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import type { ToolDeps, WikiPageDeps } from '../toolDeps.ts'
import { toolError } from '../toolError.ts'

export type PageAction = 'create' | 'edit' | 'delete'

type PageMembers = Omit<WikiPageDeps, 'getRelationMap'>

/** The snapshot. It does not change when the call creates or deletes pages. */
export interface PageWorld {
  books: readonly McpBook[]
  pages: readonly WikiPageInfo[]
}

export interface PageCall {
  args: ToolArgs
  lang: UiLanguage
  wiki: PageMembers
  world: PageWorld
  /** Returns a note for the receipt, or null if the changes of these pages are committed. */
  notCommittedNote(rels: readonly string[]): Promise<string | null>
}

/** Throws outside the application, since only that can change pages. */
export async function beginCall(
  action: PageAction,
  args: ToolArgs,
  deps: ToolDeps,
  lang: UiLanguage,
): Promise<PageCall> {
  const wiki: PageMembers = {
    listWikiPages: requireApp(deps.listWikiPages, action, lang),
    readWikiPage: requireApp(deps.readWikiPage, action, lang),
    createWikiPage: requireApp(deps.createWikiPage, action, lang),
    writeWikiPage: requireApp(deps.writeWikiPage, action, lang),
    deleteWikiPage: requireApp(deps.deleteWikiPage, action, lang),
    unreadTypedCode: requireApp(deps.unreadTypedCode, action, lang),
    readModuleExports: requireApp(deps.readModuleExports, action, lang),
  }
  const names = asStringArray([args.title, args.topic, args.titles])
  const [books, pages] = await Promise.all([deps.listBooks(), pagesToChange(names, wiki.listWikiPages)])
  return { args, lang, wiki, world: { books, pages }, notCommittedNote: (rels) => notCommittedNote(deps, rels, lang) }
}

function requireApp<Member>(capability: Member | undefined, action: PageAction, lang: UiLanguage): Member {
  if (capability) return capability
  throw toolError(lang, {
    zh: `edit_page 的 ${action} 要由 Quillmere app 执行（wiki 页面在磁盘上，落盘、索引与 git 提交都在 app 内）。请让用户打开 Quillmere app 后重试。`,
    en: `edit_page ${action} has to run in the Quillmere app (wiki pages live on disk; writing, indexing and git commits all happen in the app). Ask the user to open the Quillmere app and try again.`,
  })
}

/** Accepts fewer values than `boolArg`, since these flags make a call delete something. */
export function flag(value: unknown): boolean {
  return value === true || value === 'true'
}

export function titleArg({ args, lang }: PageCall): string {
  return requiredArg(args, 'title', 'title', lang)
}
