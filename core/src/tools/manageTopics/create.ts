// The action `create`. The chat's cards use `path` and `topic` of the result, or of its rows with the status "created".

import type { UiLanguage } from '../../language.ts'
import { asString, asStringArray, requiredArg, type ToolArgs, type ToolResult } from '../args.ts'
import { topicStatusLabel } from '../browseTopics/vocabulary.ts'
import { norm } from '../matchByName.ts'
import { failure } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { moveAndReport } from './move.ts'
import { findItems, moveEach } from './moveItems.ts'
import { addTopic, batchReceipt, type ReceiptRow, withTopicWorld } from './topics.ts'

/**
 * Creates one topic, with or without items to put in it, or several empty ones. The single topic
 * may come from the plain arguments or from a lone row of `new_topics`; more rows go to
 * `createTopicBatch`, which gives each its own outcome. For a single topic, creation and the start
 * of the moves share one `withTopicWorld` call, and the report on the moves is made after it.
 */
interface NewTopic {
  name: string
  intro: string
  status: string
}

export async function createTopicAction(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const items = asStringArray(args.items)
  const rows = newTopicsArg(args.new_topics)
  const asked = norm(asString(args.name))
  // `name` may accompany `new_topics` if it matches one of the rows after `norm`. Otherwise it is
  // unclear which topics are wanted, and dropping either would lose a request.
  if (asked && rows.length > 0 && !rows.some((row) => norm(row.name) === asked)) {
    throw toolError(lang, {
      zh: 'name 和 new_topics 说的不是同一个主题。建几个就都放进 new_topics，不传 name；只建一个就只传 name。本次没有动任何东西。',
      en: 'name and new_topics name different topics. To create several, put all of them in new_topics and leave out name; to create one, pass only name. Nothing was changed.',
    })
  }
  if (rows.length > 1) {
    if (items.length === 0) return createTopicBatch(rows, deps, lang)
    throw toolError(lang, {
      zh: 'new_topics 一次建几个主题时不收 items：先建好，再用 move 分别把东西放进各个主题。本次没有动任何东西。',
      en: 'items is not accepted when creating several topics with new_topics: create them first, then use move for each topic. Nothing was changed.',
    })
  }

  const [row] = rows
  // A lone row supplies the name, while its blank fields fall back to the plain arguments: { name:
  // "AI" } with a top-level intro "x" creates AI with the intro "x".
  const given: ToolArgs = row
    ? { name: row.name, intro: row.intro || args.intro, status: row.status || args.status }
    : args
  const name = requiredArg(given, 'name', lang)
  const { topic, status, move, finish } = await withTopicWorld(deps, lang, [name], async (world) => {
    // The topic must exist before the items are handled, since it is their target. If this throws,
    // no item is moved.
    const { topic, status } = await addTopic({ name, intro: given.intro, status: given.status }, 'create', world, deps)
    const move = { target: topic, world, deps }
    return { topic, status, move, finish: await moveEach(await findItems(items, world, deps), move) }
  })
  const created = { action: 'create', topic: name, status: topicStatusLabel(status, lang), path: topic.rel }
  if (items.length === 0) {
    const note = pick(lang, {
      zh: `已新建主题「${name}」。要往里放东西用 move，要在里面写页面用 edit_page。`,
      en: `Created topic "${name}". To add items use move; to write pages in it use edit_page.`,
    })
    return { ...created, note }
  }
  const note = pick(lang, {
    zh: `已新建主题「${name}」并处理了 ${items.length} 条收录。`,
    en: `Created topic "${name}" and processed ${items.length} item(s) to add to it.`,
  })
  // The order of the spreads matters: `note` comes last, so it replaces a note from the move
  // report.
  return { ...created, ...(await moveAndReport(finish, move)), note }
}

/**
 * Accepts rows as objects or bare names: "AI" becomes { name: "AI", intro: "", status: "" }. A row
 * with an intro but no name is kept, so that the missing name can be reported; a row with neither
 * is dropped. Anything but an array counts as no rows.
 */
function newTopicsArg(value: unknown): NewTopic[] {
  const textOf = (field: unknown) => asString(field).trim()
  return (Array.isArray(value) ? value : [])
    .map((row): ToolArgs => (typeof row === 'object' && row !== null ? row : { name: row }))
    .map(({ name, intro, status }) => ({ name: textOf(name), intro: textOf(intro), status: textOf(status) }))
    .filter(({ name, intro }) => name || intro)
}

/**
 * Topics are added one after another to the same world. A failure becomes a row under the
 * requested name, and topics created before it stay.
 */
function createTopicBatch(wanted: readonly NewTopic[], deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const names = wanted.map(({ name }) => name)
  return withTopicWorld(deps, lang, names, async (world) => {
    const rows: ReceiptRow[] = []
    for (const given of wanted) {
      try {
        const { topic, status } = await addTopic(given, 'create', world, deps)
        rows.push({
          topic: topic.name,
          status: 'created',
          topic_status: topicStatusLabel(status, lang),
          path: topic.rel,
        })
      } catch (error) {
        rows.push({ topic: given.name, ...failure(error) })
      }
    }
    const note = {
      zh: '要往里放东西用 move，要在里面写页面用 edit_page。',
      en: 'To add items use move; to write pages in them use edit_page.',
    }
    return batchReceipt('create', rows, { verb: { zh: '新建了', en: 'created' }, note }, lang)
  })
}
