// The actions for existing topics: `rename`, `set_status` and `delete`.

import type { UiLanguage } from '../../language.ts'
import { listArg, requiredArg, type ToolArgs, type ToolResult } from '../args.ts'
import { knownStatus, topicStatusLabel, topicStatusValue } from '../browseTopics/vocabulary.ts'
import { argsOf } from '../defs/catalogue.ts'
import { notCommittedNote } from '../history.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { failure, joinNotes } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import {
  batchReceipt,
  type ReceiptRow,
  resolveTopicRef,
  soleTopicBooks,
  type Topic,
  validateTopicName,
  withTopicWorld,
} from './topics.ts'

/**
 * Renames topics, sets their status and deletes them. Each action reads its arguments first and
 * then resolves names inside `withTopicWorld`, so a missing argument is refused before any topic
 * is looked up. Status and deletion take one name or several: with one, an error ends the call;
 * with several, errors become rows for `batchReceipt` and the other topics are still handled.
 * Deletion resolves all names before it removes the first topic, while status changes resolve and
 * write name by name.
 */
export async function renameTopicAction(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const name = requiredArg(args, 'topic', lang)
  const newName = requiredArg(args, 'new_name', lang)
  return withTopicWorld(deps, lang, [name, newName], async (world) => {
    const topic = resolveTopicRef(name, world, 'write')
    validateTopicName(newName, world, topic)
    // An identical name skips the write and reports 0 links. The comparison is exact, so changing
    // "ai" to "AI" still goes through `renameTopic`.
    const { backlinks, failedRels } =
      newName === topic.name ? { backlinks: 0, failedRels: [] } : await deps.renameTopic(topic, newName)
    const renamedNote = pick(lang, {
      zh: `已把「${topic.name}」改成「${newName}」，顺带改掉了 ${backlinks} 处指向它的链接与归属，级联改动不进审查。`,
      en: `Renamed "${topic.name}" to "${newName}" and updated ${backlinks} link(s) and topic assignment(s) pointing to it; the cascaded changes do not go into review.`,
    })
    const failedNote = pick(lang, {
      zh: `有 ${failedRels.length} 张页面没能改写，仍然指向旧名字（见 pages_not_updated），请告诉用户。`,
      en: `${failedRels.length} page(s) could not be rewritten and still point to the old name (see pages_not_updated); tell the user.`,
    })
    // Pages that could not be rewritten do not make the call fail: the topic has its new name by
    // then, so they are listed in `pages_not_updated`, and the note asks for the user to be told.
    return {
      action: 'rename',
      topic: newName,
      renamed_from: topic.name,
      backlinks_updated: backlinks,
      pages_not_updated: failedRels.length > 0 ? failedRels : undefined,
      note: joinNotes(renamedNote, failedRels.length > 0 && failedNote),
    }
  })
}

export async function setTopicStatusAction(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const names = topicNamesArg(args, lang)
  // Read before the topics are resolved, so a bad status refuses the whole call once instead of
  // failing again in each row.
  const status = knownStatus(topicStatusValue(requiredArg(args, 'status', lang), lang))
  const label = topicStatusLabel(status, lang)
  return withTopicWorld(deps, lang, names, async (world) => {
    if (names.length === 1) {
      const { name, rel } = resolveTopicRef(names[0], world, 'write')
      await deps.setTopicStatus(rel, status)
      const note = pick(lang, {
        zh: `「${name}」已改为${label}，app 主题首页的分组会跟着变。`,
        en: `"${name}" is now ${label}; the grouping on the app's topic home page follows.`,
      })
      return { action: 'set_status', topic: name, status: label, note }
    }

    const rows: ReceiptRow[] = []
    // Holds topic objects, not names, so two names that resolve to the same topic lead to one
    // write and one row.
    const done = new Set<Topic>()
    for (const name of names) {
      try {
        const topic = resolveTopicRef(name, world, 'write')
        if (done.has(topic)) continue
        await deps.setTopicStatus(topic.rel, status)
        // Marked after the write, so if it failed, a later name for the same topic tries again and
        // gets its own row.
        done.add(topic)
        rows.push({ topic: topic.name, status: 'updated', topic_status: label })
      } catch (error) {
        rows.push({ topic: name, ...failure(error) })
      }
    }
    const verb = { zh: `改为${label}`, en: `set to ${label}` }
    const note = { zh: 'app 主题首页的分组会跟着变。', en: "The grouping on the app's topic home page follows." }
    return batchReceipt('set_status', rows, { verb, note }, lang)
  })
}

export async function deleteTopicsAction(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const names = topicNamesArg(args, lang)
  // The permit is obtained before any topic is resolved, and `deleteTopic` cannot be called
  // without it.
  const permit = refuseUnusedArgs(args, argsOf('manage_topics', 'delete'), lang)
  return withTopicWorld(deps, lang, names, async (world) => {
    // Shared by the single and the batch path, so both report the same fields. It lets errors
    // through; the callers decide whether they end the call or become a row.
    async function remove(topic: Topic) {
      const { removedPages } = await deps.deleteTopic(topic, permit)
      // Asked after the deletion, because it concerns whether that change was committed. The
      // `warning` key is left out when there is nothing to say.
      const warning = await notCommittedNote(deps, [topic.rel], lang)
      return {
        removed_topic_pages: removedPages,
        books_to_uncategorized: soleTopicBooks(topic, world).length,
        ...(warning !== null && { warning }),
      }
    }

    if (names.length === 1) {
      const topic = resolveTopicRef(names[0], world, 'remove')
      const impact = await remove(topic)
      const note = pick(lang, {
        zh: `已删除主题「${topic.name}」：连带删掉属于它的 ${impact.removed_topic_pages} 篇总结 / 概念 / 实体；里面的 ${impact.books_to_uncategorized} 份原文没有删，回到了未归类。挂在原文上的摘录也都还在。`,
        en: `Deleted topic "${topic.name}", along with the ${impact.removed_topic_pages} summary / concept / entity page(s) that belonged to it. Its ${impact.books_to_uncategorized} source(s) were not deleted; they are back in Unsorted. Excerpts attached to those sources are all still there.`,
      })
      return { action: 'delete', topic: topic.name, ...impact, note }
    }

    const rows: ReceiptRow[] = []
    // As a set, it drops repeats before anything is deleted, so a topic named twice is not deleted
    // twice.
    const topics = new Set<Topic>()
    // First pass: resolves all names while every topic still exists. Failed names get their rows
    // here, so they come before the outcomes of the deletions: ["A", "nope", "A"] gives a failed
    // row for nope, then one row for A.
    for (const name of names) {
      try {
        topics.add(resolveTopicRef(name, world, 'remove'))
      } catch (error) {
        rows.push({ topic: name, ...failure(error) })
      }
    }
    for (const topic of topics) {
      // A rejected deletion is turned into a failed row by the second handler, so the loop goes
      // on. Awaiting inside the loop keeps the deletions one after another.
      const outcome = await remove(topic).then((impact) => ({ status: 'deleted' as const, ...impact }), failure)
      rows.push({ topic: topic.name, ...outcome })
    }
    const note = {
      zh: '每个主题连带删掉属于它的总结 / 概念 / 实体（removed_topic_pages）；原文没有删，回到了未归类（books_to_uncategorized）。回复用户时逐个说清删了什么。',
      en: 'Each topic took the summary / concept / entity pages that belonged to it (removed_topic_pages); its sources were not deleted and are back in Unsorted (books_to_uncategorized). Tell the user what each deletion removed.',
    }
    return batchReceipt('delete', rows, { verb: { zh: '删除了', en: 'deleted' }, note }, lang)
  })
}

/**
 * The default is evaluated only if the list is empty, and `requiredArg` then reports the missing
 * `topic`. The return type promises at least one name, which is why callers can use `names[0]`
 * unchecked.
 */
function topicNamesArg(args: ToolArgs, lang: UiLanguage): [string, ...string[]] {
  const [first = requiredArg(args, 'topic', lang), ...others] = listArg(args.topics, args.topic)
  return [first, ...others]
}
