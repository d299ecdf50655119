// Deletes one page or several, and nothing else. The receipt names the pages whose links are dead now.

import type { UiLanguage } from '../../language.ts'
import { asString, asStringArray, type ToolResult } from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { WikiPageInfo } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { failure } from '../resultRows.ts'
import { joinNames, pick } from '../toolError.ts'
import { type PageCall, titleArg } from './pageCall.ts'
import { pageLabel } from './pageKinds.ts'
import { digestCreateOnly, isDigestPath, resolvePage } from './pageLookup.ts'

const RETRY_HINT = {
  zh: '标 failed 的照 reason 处理（不命中时 reason 里有相近的，重名时照 reason 带 kind 或路径再删），别的不用重做。',
  en: 'Handle rows marked failed according to their reason (unmatched names list close ones; for duplicates pass kind or the path), the others need no retry.',
}

/**
 * Merges both arguments and drops empty and repeated names, so title "A" with titles ["A"] is a
 * single deletion with the simpler receipt. With no name at all, `titleArg` handles the missing
 * title.
 */
export function removePages(call: PageCall): Promise<ToolResult> {
  const { title, titles } = call.args
  const names = [...new Set([asString(title).trim(), ...asStringArray(titles)].filter(Boolean))]
  return names.length > 1 ? removeMany(names, call) : removeOne(names[0] ?? titleArg(call), call)
}

async function removeOne(name: string, call: PageCall): Promise<ToolResult> {
  const { lang } = call
  // The permit that `deleteWikiPage` takes comes from this check, so unused arguments are dealt
  // with before anything is deleted.
  const permit = refuseUnusedArgs(call.args, argsOf('edit_page', 'delete'), lang)
  const page = await findRemovable(name, call)
  const { affected } = await call.app.deleteWikiPage(page.rel, permit)
  // This has to follow the deletion, since it asks whether that change is committed. Null means
  // yes, and only then does the receipt point to the git history for recovery. Otherwise the note
  // about the missing commit takes that place.
  const notCommitted = await call.notCommittedNote([page.rel])
  const recovery = notCommitted ?? recoveryNote('it', lang)
  const kind = pageLabel(page.type, lang)
  const [count, titles] = [affected.length, joinNames(lang, affected)]
  const note = pick(lang, {
    zh: `已删除${kind}「${page.title}」。只删了这一张，没有级联；${count > 0 ? `${count} 张页面里指向它的链接变成了悬空：${titles}。要清理就逐张 edit 把那些 [[链接]] 改掉。` : '没有别的页面链到它。'}${recovery}`,
    en: `Deleted ${kind} page "${page.title}". Only this page was deleted, nothing cascaded; ${count > 0 ? `links to it in ${count} page(s) are now dangling: ${titles}. To clean up, edit each of them and change those [[links]].` : 'no other page links to it.'} ${recovery}`,
  })
  return {
    action: 'delete',
    page: page.title,
    kind,
    path: page.rel,
    committed: notCommitted === null,
    affected_pages: affected,
    note,
  }
}

/** If a name fails, its row says why, and the other pages are still deleted. */
async function removeMany(names: readonly string[], call: PageCall): Promise<ToolResult> {
  const { lang } = call
  // Stands outside the `try` below: an argument that is refused stops the whole call before the
  // first deletion and does not become a row per name.
  const permit = refuseUnusedArgs(call.args, argsOf('edit_page', 'delete'), lang)
  const results: ToolResult[] = []
  const deleted: WikiPageInfo[] = []
  const allAffected = new Set<string>()
  // The names are handled one after another, so each deletion has finished before the next look-up
  // starts.
  for (const name of names) {
    try {
      const page = await findRemovable(name, call)
      // Two names can mean one page, for example its title and its path. The snapshot still lists
      // a deleted page, so the second name resolves again. It is skipped without a row, which
      // keeps it from being deleted twice or counted as a failure.
      if (deleted.includes(page)) continue
      const { affected } = await call.app.deleteWikiPage(page.rel, permit)
      deleted.push(page)
      for (const title of affected) allAffected.add(title)
      const row = { title: page.title, kind: pageLabel(page.type, lang), status: 'deleted' }
      results.push(affected.length > 0 ? { ...row, affected_pages: affected } : row)
    } catch (error) {
      // No page may have been found, so the row carries the name as the call gave it.
      results.push({ title: name, ...failure(error) })
    }
  }
  // A page that linked to a deleted one may have been deleted in the same call, and then it needs
  // no clean-up. If A links to B and both go, A drops out of this list, though B's own row can
  // still name it.
  const dangling = [...allAffected].filter((title) => !deleted.some((page) => page.title === title))
  // Every row is either a deletion or a failure, and skipped names have none. Three names of which
  // one repeats a page and one fails give two rows, one deletion and one failure.
  const failed = results.length - deleted.length
  // If nothing was deleted there is no commit to check, and maybe no wiki folder.
  const notCommitted = deleted.length === 0 ? null : await call.notCommittedNote(deleted.map(({ rel }) => rel))
  const recovery = notCommitted ?? recoveryNote('them', lang)
  // The call reports success at this level even if every name failed; `results`, the counts and
  // `committed` tell what happened. `committed` is false when nothing was deleted.
  return {
    action: 'delete',
    results,
    summary: pick(lang, {
      zh: `${results.length} 篇里删除了 ${deleted.length} 篇、失败 ${failed} 篇。`,
      en: `Of ${results.length}: ${deleted.length} deleted, ${failed} failed.`,
    }),
    committed: deleted.length > 0 && notCommitted === null,
    affected_pages: dangling,
    note: [
      ...(deleted.length > 0 ? [danglingNote(dangling, recovery, lang)] : []),
      ...(failed > 0 ? [pick(lang, RETRY_HINT)] : []),
    ].join(' '),
  }
}

/**
 * Expects the list without the pages that the call deleted, since the text speaks of pages that
 * remain.
 */
function danglingNote(dangling: readonly string[], recovery: string, lang: UiLanguage): string {
  const [count, titles] = [dangling.length, joinNames(lang, dangling)]
  return pick(lang, {
    zh: `每篇只删它自己，没有级联。${count > 0 ? `${count} 张页面里指向它们的链接变成了悬空：${titles}。要清理就逐张 edit 把那些 [[链接]] 改掉。` : '没有留下的页面链到它们。'}${recovery}`,
    en: `Each deletion removed only that page, nothing cascaded. ${count > 0 ? `Links to them in ${count} page(s) are now dangling: ${titles}. To clean up, edit each of them and change those [[links]].` : 'No remaining page links to them.'} ${recovery}`,
  })
}

function recoveryNote(pronoun: 'it' | 'them', lang: UiLanguage): string {
  return pick(lang, {
    zh: '删错了的话，内容还在知识库目录的 git 历史里，用户可以用 git 找回。',
    en: `If this was a mistake, the user can recover ${pronoun} with git, from the wiki folder's own history.`,
  })
}

/**
 * A digest path is refused before the look-up, so the model is told to create the briefing again
 * and does not get a failed match. The use is "remove" for single and multiple deletions alike.
 */
async function findRemovable(name: string, call: PageCall): Promise<WikiPageInfo> {
  if (isDigestPath(name)) throw digestCreateOnly(call.lang)
  return resolvePage(name, call, 'remove')
}
