// Moves the items of a call. Those in the library are moved in the call's own turn. An import waits for the network,
// so it takes a turn only when the source is there; other calls run meanwhile.

import { inTurn } from '../inTurn.ts'
import type { ImportInput, McpFeedItem } from '../records.ts'
import { type FailedRow, failure } from '../resultRows.ts'
import { bookShortId } from '../shortIds.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { fileContents, fileSources, type Move, type Moved, type MoveRow, notFiled, targetName } from './filing.ts'
import { classifyMoveInput, type MoveInput } from './moveInput.ts'
import type { WorldOfTopics } from './topics.ts'

const GOES_ON = {
  zh: '没能在等待窗口内导完（内容较大，或网站没有及时回应），已转后台继续，成败都会提示用户；导成了会落在未归类，过一会儿用 browse_topics 查到它再 move 一次',
  en: 'Not finished within the wait window (a large source or a slow site); the import continues in the background, and a notice tells the user how it ends. If it succeeds, it lands in Unsorted: in a while, find it with browse_topics and move it again',
}

/** An item as the model wrote it, with the thing that it names. If nothing was found, it already has its result. */
export type NamedItem = { input: string } & (MoveInput | ({ kind: 'notFound' } & FailedRow))

export async function findItems(
  inputs: readonly string[],
  world: WorldOfTopics,
  deps: AppToolDeps,
): Promise<NamedItem[]> {
  const items: NamedItem[] = []
  for (const input of inputs) {
    const found = await classifyMoveInput(input, world, deps).catch((error) => ({
      kind: 'notFound' as const,
      ...failure(error),
    }))
    items.push({ input, ...found })
  }
  return items
}

/**
 * Moves the items that are in the library. Call this in the turn in which `move.world` was read, and the function that
 * it returns after that turn: it imports the others and returns every item's row. Neither rejects.
 */
export async function moveEach(items: readonly NamedItem[], move: Move): Promise<() => Promise<MoveRow[]>> {
  const things = items.flatMap((item) => (item.kind === 'inLibrary' ? item.thing : []))
  const outcomeOf = await fileContents(things, move)

  async function finish(item: NamedItem): Promise<Moved> {
    switch (item.kind) {
      case 'notFound':
        return { status: item.status, reason: item.reason }
      case 'inLibrary':
        return { reason: item.remark, ...outcomeOf(item.thing) }
      case 'feedItem':
        return moveFeedItem(item.item, move)
      default:
        return importMoveInput(item, move)
    }
  }
  return async () => {
    const rows: MoveRow[] = []
    for (const item of items) rows.push({ input: item.input, ...(await finish(item).catch(failure)) })
    return rows
  }
}

/**
 * Reads the pages again, since other calls may have changed them since this one began. If this fails, the row still has
 * the source's title and id: it is in the library and can be moved later.
 */
async function fileSource(bookId: string, moved: Moved, move: Move): Promise<Moved> {
  const source = { ...moved, book_id: bookShortId(bookId) }
  return inTurn(async () => fileSources([bookId], await move.deps.listWikiPages(), move)).then(
    () => ({ ...source, topic: targetName(move) }),
    (error) => ({ ...source, ...notFiled(error, move.world.lang) }),
  )
}

async function moveFeedItem({ id, title }: McpFeedItem, move: Move): Promise<Moved> {
  const { lang } = move.world
  const saved = await move.deps.saveFeedItemAsBook(id)
  if (!saved) return { status: 'background', title, reason: pick(lang, GOES_ON) }
  const { bookId, created } = saved
  if (created) return fileSource(bookId, { status: 'imported', title }, move)
  const reason = pick(lang, {
    zh: '这一条早先已经收录过，本次只改了归属',
    en: 'This item was saved earlier; only its topic was changed',
  })
  return fileSource(bookId, { status: 'existing', title, reason }, move)
}

async function importMoveInput({ kind, value }: ImportInput, move: Move): Promise<Moved> {
  const { lang } = move.world
  const [result] = await move.deps.importToBookshelf([{ kind, value }])
  if (!result) {
    throw toolError(lang, {
      zh: '导入没有返回结果，这一条是否入库未知；用 browse_topics 查证后再向用户交代',
      en: 'The import returned no result, so it is unknown whether this item made it into the library; check with browse_topics before reporting to the user',
    })
  }
  const { status, title, bookId, importedAgo } = result
  if (status === 'failed')
    return { status, title, reason: result.reason || pick(lang, { zh: '未知原因', en: 'unknown reason' }) }
  if (status === 'background') {
    return { status, title, reason: pick(lang, GOES_ON) }
  }
  if (status === 'transcribing') {
    const reason = pick(lang, {
      zh: '已入库，现在还读不到正文；别原地等，告诉用户在「资料」里能看到转写进展，也能开始转写',
      en: 'Added to the library; its text cannot be read yet. Do not wait for it; tell the user that "Sources" shows how its transcription stands, and lets them start it',
    })
    return bookId ? fileSource(bookId, { status, title, reason }, move) : { status, title, reason }
  }
  if (!bookId) {
    const reason = pick(lang, {
      zh: '导入回来没有资料 id，改不了归属；用 browse_topics 查证',
      en: 'The import came back without a source id, so its topic could not be set; check with browse_topics',
    })
    return { status: 'failed', title, reason }
  }
  const reason =
    importedAgo &&
    pick(lang, { zh: `${importedAgo}，本次只改了归属`, en: `${importedAgo}; only its topic was changed` })
  return fileSource(bookId, { status: status === 'imported' ? status : 'existing', title, reason }, move)
}
