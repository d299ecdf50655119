// Moves one item, and imports it first if it is not in the library. An import waits for the network, so only the
// move after it takes a turn of the wiki.

import { messageOf } from '../../messageOf.ts'
import type { ImportInput, McpFeedItem, WikiPageInfo } from '../records.ts'
import { failure } from '../resultRows.ts'
import { bookShortId } from '../shortIds.ts'
import { pick, toolError } from '../toolError.ts'
import { inWikiTurn } from '../wikiTurn.ts'
import { existingSource, filePages, fileSources, type Move, type Moved, type MoveRow, targetName } from './filing.ts'
import { classifyMoveInput } from './moveInput.ts'
import { requireTopicCapability } from './topics.ts'

/**
 * Shared by feed items and imports that outlast the wait. Their rows carry no `book_id`, which is
 * why the text tells the model to look the source up later.
 */
const GOES_ON = {
  zh: '没能在等待窗口内导完（内容较大，或网站没有及时回应），已转后台继续，成败都会提示用户；导成了会落在未归类，过一会儿用 browse_topics 查到它再 move 一次',
  en: 'Not finished within the wait window (a large source or a slow site); the import continues in the background, and a notice tells the user how it ends. If it succeeds, it lands in Unsorted: in a while, find it with browse_topics and move it again',
}

/** Never rejects: an error becomes the item's row. */
export async function moveItem(input: string, move: Move): Promise<MoveRow> {
  // `moveNamed` is async, so whatever is thrown inside it, at any step, arrives here as a
  // rejection and is turned into row fields by `failure`.
  return { input, ...(await moveNamed(input, move).catch(failure)) }
}

async function moveNamed(input: string, move: Move): Promise<Moved> {
  // Input that matches nothing or several things throws here, before anything is imported or
  // moved.
  const named = await classifyMoveInput(input, move.world, move.deps)
  switch (named.kind) {
    case 'source':
      return fileSource(named.book.id, existingSource(named.book, move.world), move)
    case 'page':
      return inFilingTurn(move, async () => (await filePages([named.page], move))(named.page))
    case 'feedItem':
      return moveFeedItem(named.item, move)
    default:
      return importMoveInput(named, move)
  }
}

/** Reads the pages again, since other calls may have changed them since this one began. */
function inFilingTurn<Result>(
  { target, world: { lang }, deps }: Move,
  job: (pages: readonly WikiPageInfo[]) => Promise<Result>,
): Promise<Result> {
  // The check of the target and the job share one turn. If they were split, another call could
  // delete the topic in between, and the job would file things under a topic that is gone.
  return inWikiTurn(async () => {
    const pages = await requireTopicCapability(deps.listWikiPages, 'move', lang)()
    // The topic is recognized by its `rel`, not by its name. Without a target the things go to
    // Unsorted, which has no page to look for, so the job runs at once.
    if (!target || pages.some(({ rel }) => rel === target.rel)) return job(pages)
    throw toolError(lang, {
      zh: `主题「${target.name}」刚被改名或删除了`,
      en: `The topic "${target.name}" has just been renamed or deleted`,
    })
  })
}

/** If this fails, the row still has the source's title and id: it is in the library and can be moved later. */
async function fileSource(bookId: string, moved: Moved, move: Move): Promise<Moved> {
  // Built before the attempt, so that the success row and the failure row both carry the title and
  // the id.
  const source = { ...moved, book_id: bookShortId(bookId) }
  try {
    await inFilingTurn(move, (pages) => fileSources([bookId], pages, move))
    return { ...source, topic: targetName(move) }
  } catch (error) {
    const reason = pick(move.world.lang, {
      zh: `原文在库里，但归属没改成：${messageOf(error)}`,
      en: `The source is in the library, but its topic could not be set: ${messageOf(error)}`,
    })
    // Overrides what `moved` claimed: an "imported" status becomes "failed", and `pages` is
    // cleared because nothing was moved along. No `topic` is set, so the row does not say that the
    // source was filed.
    return { ...source, status: 'failed', pages: undefined, reason }
  }
}

async function moveFeedItem({ id, title }: McpFeedItem, move: Move): Promise<Moved> {
  const { lang } = move.world
  const saved = await requireTopicCapability(move.deps.saveFeedItemAsBook, 'move', lang)(id)
  // Without a saved source there is no id to file, so the row ends here and the topic stays unset.
  if (!saved) return { status: 'background', title, reason: pick(lang, GOES_ON) }
  const { bookId, created } = saved
  // Only an item saved just now counts as imported. One saved earlier is filed in the same way,
  // but its row says that nothing but the topic changed.
  if (created) return fileSource(bookId, { status: 'imported', title }, move)
  const reason = pick(lang, {
    zh: '这一条早先已经收录过，本次只改了归属',
    en: 'This item was saved earlier; only its topic was changed',
  })
  return fileSource(bookId, { status: 'existing', title, reason }, move)
}

async function importMoveInput(input: ImportInput, move: Move): Promise<Moved> {
  const { world, deps } = move
  const { lang } = world
  // Obtained before any lookup or import, so if the capability is refused, the item fails with
  // nothing changed.
  const importToBookshelf = requireTopicCapability(deps.importToBookshelf, 'move', lang)
  // For a file this is false without a lookup. A link that already has a source is filed under its
  // existing id and not imported again.
  const known = input.kind === 'url' && (await deps.findBookBySourceUrl(input.value))
  if (known) {
    const reason = pick(lang, {
      zh: '这个链接已经在库里了，本次只改了归属',
      en: 'This link is already in the library; only its topic was changed',
    })
    // The reason is spread last, so it replaces any that `existingSource` supplies.
    return fileSource(known.id, { ...existingSource(known, world), reason }, move)
  }

  // The import takes a list, and one input goes in, so only the first result matters.
  const [result] = await importToBookshelf([input])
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
      zh: '已入库、正在转写，转写完成前读不到正文；过一会儿用 browse_topics 看结果，别原地等',
      en: 'Added to the library and being transcribed; the text is not readable until that finishes. Check with browse_topics in a while instead of waiting',
    })
    // A source can be filed while its text is still being transcribed, as filing needs only the
    // id. Without an id the row keeps its status and is not counted as failed.
    return bookId ? fileSource(bookId, { status, title, reason }, move) : { status, title, reason }
  }
  // The statuses that get this far stand for a source in the library, and filing it needs its id.
  // Without one the row is marked failed, so that it does not pass for a finished move.
  if (!bookId) {
    const reason = pick(lang, {
      zh: '导入回来没有资料 id，改不了归属；用 browse_topics 查证',
      en: 'The import came back without a source id, so its topic could not be set; check with browse_topics',
    })
    return { status: 'failed', title, reason }
  }
  // Set only when the import reports that the source was there before; a fresh import needs no
  // explanation.
  const reason =
    importedAgo &&
    pick(lang, { zh: `${importedAgo}，本次只改了归属`, en: `${importedAgo}; only its topic was changed` })
  // Failed, background and transcribing results have already returned, so any status other than
  // "imported" is recorded as "existing".
  return fileSource(bookId, { status: status === 'imported' ? status : 'existing', title, reason }, move)
}
