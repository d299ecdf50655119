// The action `update` for categories: creates, renames and deletes them. Their feeds stay followed.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { asString, listArg, missingArgError, type ToolArgs, type ToolResult } from '../args.ts'
import { isUncategorized } from '../checkFeeds/categories.ts'
import type { ChangingUse } from '../matchByName.ts'
import type { McpFeedFolder } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { capResultRows, countStatus, type FailedRow, failure, joinNotes } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { cappedRowsNote, folderNamed, loadSubscriptions, pickFeedFolder, type Subscriptions } from './subscriptions.ts'

/**
 * Creates, renames and deletes categories, without touching the settings of their feeds. Both
 * entry points load the subscriptions once and resolve names against that snapshot.
 * `updateFeedCategory` renames if there is a `new_name` and otherwise creates.
 * `deleteFeedCategories` needs a permit from the argument check before it can delete; with one
 * name an error ends the call, with several each error becomes a row. This text is shared by the
 * paths that need a real category.
 */
const NO_REAL_CATEGORY = {
  zh: '「未分类」不是一个真的分类，不能改名、删除或新建。',
  en: '"Uncategorized" is not a real category; it cannot be renamed, deleted or created.',
}

/**
 * Without `new_name`, repeating a call does no harm: a name that is already there gives the status
 * `exists` instead of an error or a second category.
 */
export async function updateFeedCategory(
  name: string,
  args: ToolArgs,
  deps: AppToolDeps,
  lang: UiLanguage,
): Promise<ToolResult> {
  const subscriptions = await loadSubscriptions(deps)
  const { folders } = subscriptions
  const receipt = (category: string, status: string, note: BothLanguages) =>
    categoryReceipt(category, status, note, lang)

  const newName = asString(args.new_name).trim()
  if (newName) {
    const folder = realFolder(name, subscriptions, lang, 'write')
    // The folder itself is left out, by object identity, so that a new spelling of its own name
    // does not count as taken.
    const others = folders.filter((other) => other !== folder)
    // Has to run before the rename, since its messages say that nothing was changed.
    refuseTakenName(newName, others, lang)
    await deps.renameFeedFolder(folder.id, newName)
    return receipt(newName, 'renamed', {
      zh: `分类「${folder.name}」已改名为「${newName}」。`,
      en: `Category "${folder.name}" was renamed to "${newName}".`,
    })
  }

  // `realFolder` is not used on this path, because the category need not exist yet, so the
  // reserved name has to be refused here.
  if (isUncategorized(name)) throw toolError(lang, NO_REAL_CATEGORY)
  const existing = folderNamed(name, folders)
  if (existing) {
    return receipt(existing.name, 'exists', {
      zh: `分类「${existing.name}」已经有了，没有新建。要改名传 new_name，要删除传 delete_category: true。`,
      en: `Category "${existing.name}" already exists; nothing was created. To rename it pass new_name; to delete it pass delete_category: true.`,
    })
  }
  // The receipt quotes the name that comes back from the creation, not the one that was asked for.
  const created = await deps.createFeedFolder(name)
  return receipt(created.name, 'created', {
    zh: `已新建分类「${created.name}」，现在还是空的。要把源放进去，用 update 传 feeds 和 category。`,
    en: `Created category "${created.name}"; it is empty for now. To put feeds in it, call update with feeds and category.`,
  })
}

/**
 * A null from `pickFeedFolder` is taken to mean "uncategorized", which has no folder to rename or
 * delete.
 */
function realFolder(name: string, subscriptions: Subscriptions, lang: UiLanguage, use: ChangingUse): McpFeedFolder {
  const folder = pickFeedFolder(name, subscriptions, lang, use)
  if (!folder) throw toolError(lang, NO_REAL_CATEGORY)
  return folder
}

function categoryReceipt(category: string, status: string, note: BothLanguages, lang: UiLanguage): ToolResult {
  return { action: 'update', category, status, note: pick(lang, note) }
}

/**
 * `others` must not contain the folder being renamed, or it could be reported as a clash with
 * itself.
 */
function refuseTakenName(name: string, others: readonly McpFeedFolder[], lang: UiLanguage): void {
  if (isUncategorized(name)) {
    throw toolError(lang, {
      zh: `「${name}」是留给不在任何分类里的源的，换一个名字。本次没有改任何东西。`,
      en: `"${name}" is reserved for the feeds in no category; choose another name. Nothing was changed.`,
    })
  }
  const other = folderNamed(name, others)
  if (other) {
    throw toolError(lang, {
      zh: `已经有叫「${other.name}」的分类，换一个名字。本次没有改任何东西。`,
      en: `A category named "${other.name}" already exists; choose another name. Nothing was changed.`,
    })
  }
}

/** Refuses `delete_category` together with settings or feeds, since it is unclear what the call means. */
export async function deleteFeedCategories(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // `deleteFeedFolder` takes this permit, which ties each deletion below to a call that has passed
  // the argument check.
  const permit = refuseUnusedArgs(args, ['category', 'categories', 'delete_category'], lang)
  const names = listArg(args.categories, args.category)
  const [name, another] = names
  if (name === undefined) {
    throw missingArgError('update', 'category', '{"action":"update","category":"AI","delete_category":true}', lang)
  }
  const subscriptions = await loadSubscriptions(deps)
  // With exactly one name there are no rows: a name that cannot be resolved or a failed deletion
  // is thrown to the caller.
  if (another === undefined) {
    const folder = realFolder(name, subscriptions, lang, 'remove')
    await deps.deleteFeedFolder(folder.id, permit)
    const note = {
      zh: `已删除分类「${folder.name}」。只去掉了分组，里面的源变成未分类，仍然关注着。`,
      en: `Deleted category "${folder.name}". Only the grouping was removed; its feeds are now uncategorized and still followed.`,
    }
    return categoryReceipt(folder.name, 'deleted', note, lang)
  }

  const rows: Array<{ category: string } & ({ status: 'deleted' } | FailedRow)> = []
  // The snapshot is not reloaded between deletions, so a second name for the same category still
  // resolves to the same folder object. This set recognizes it.
  const deleted = new Set<McpFeedFolder>()
  for (const name of names) {
    // The try block covers a single name, so a failure becomes that name's row and the remaining
    // names are still handled.
    try {
      const folder = pickFeedFolder(name, subscriptions, lang, 'remove')
      if (!folder) {
        throw toolError(lang, {
          zh: '「未分类」不是一个真的分类，不能删除。',
          en: '"Uncategorized" is not a real category and cannot be deleted.',
        })
      }
      // A repeat adds no row but still counts in `names.length`. If two of three names mean the
      // same category and the third fails, the summary says 3 categories, 1 deleted, 1 failed.
      if (deleted.has(folder)) continue
      await deps.deleteFeedFolder(folder.id, permit)
      // Added after the deletion has succeeded, so `deleted.size` counts real deletions, and a
      // repeat of a category whose deletion failed is tried again.
      deleted.add(folder)
      rows.push({ category: folder.name, status: 'deleted' })
    } catch (error) {
      // The row shows the name as the caller gave it, because there may be no folder to take a
      // name from.
      rows.push({ category: name, ...failure(error) })
    }
  }

  // Counted from the full rows, before `capResultRows` is applied, so the summary covers rows that
  // the result may leave out.
  const failed = countStatus(rows, 'failed')
  const summary = pick(lang, {
    zh: `${names.length} 个分类里删除了 ${deleted.size} 个、失败 ${failed} 个。`,
    en: `Of ${names.length} categories: ${deleted.size} deleted, ${failed} failed.`,
  })
  const deletedNote = pick(lang, {
    zh: '只去掉了分组，里面的源变成未分类，仍然关注着。',
    en: 'Only the groupings were removed; their feeds are now uncategorized and still followed.',
  })
  const failedNote = pick(lang, {
    zh: '标 failed 的照 reason 问用户。',
    en: 'For rows marked failed, ask the user according to their reason.',
  })
  return {
    action: 'update',
    results: capResultRows(rows),
    summary: summary + cappedRowsNote(rows.length, lang),
    note: joinNotes(deletedNote, failed > 0 && failedNote),
  }
}
