// The data that every action of `edit_page` gets: the call's arguments, its language, and a snapshot of the wiki.

import type { UiLanguage } from '../../language.ts'
import { asStringArray, requiredArg, type ToolArgs } from '../args.ts'
import { notCommittedNote } from '../history.ts'
import { pagesToChange } from '../pagesToChange.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import type { AppToolDeps } from '../toolDeps.ts'

export type PageAction = 'create' | 'edit' | 'delete'

/** The snapshot. It does not change when the call creates or deletes pages. */
export interface PageWorld {
  books: readonly McpBook[]
  pages: readonly WikiPageInfo[]
}

export interface PageCall {
  args: ToolArgs
  lang: UiLanguage
  app: AppToolDeps
  world: PageWorld
  /** Returns a note for the receipt, or null if the changes of these pages are committed. */
  notCommittedNote(rels: readonly string[]): Promise<string | null>
}

export async function beginCall(args: ToolArgs, app: AppToolDeps, lang: UiLanguage): Promise<PageCall> {
  const names = asStringArray([args.title, args.topic, args.titles])
  const [books, pages] = await Promise.all([app.listBooks(), pagesToChange(names, app.listWikiPages)])
  return {
    args,
    lang,
    app,
    world: { books, pages },
    notCommittedNote: (rels) => notCommittedNote(app, rels, lang),
  }
}

/** Accepts fewer values than `boolArg`, since these flags make a call delete something. */
export function flag(value: unknown): boolean {
  return value === true || value === 'true'
}

export function titleArg({ args, lang }: PageCall): string {
  return requiredArg(args, 'title', lang)
}
