// The daily briefings, and what their writer needs to know of the topics.

import {
  assertDigestDate,
  DIGEST_DIR,
  digestDatesOf,
  digestRel,
  parseDigestFile,
} from '@quillmere/core/tools/briefing/digest.ts'
import type { BriefingDeps } from '@quillmere/core/tools/toolDeps.ts'
import { announceDigestWritten } from '../../feeds/digestFiles.ts'
import { unwrapLinkName } from '../../wiki/links.ts'
import { changePageForTool } from '../../wiki/pages/toolWrites.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { readTopicIntro } from '../../wiki/topics/topicIntro.ts'
import { bulkReader, ensureDir, listTree, readFileIfPresent } from '../../wiki/wikiService.ts'
import { loadWikiIndex, requireWikiRoot } from './wikiAccess.ts'

export const briefingDeps: BriefingDeps = {
  async listDigests() {
    const root = await requireWikiRoot()
    const files = (await listTree(root)).filter(({ isDir }) => !isDir)
    const dates = digestDatesOf(files.map(({ relPath }) => relPath))
    // The first key that the user types marks a briefing as edited.
    await saveOpenPages(root, dates.map(digestRel))
    const read = bulkReader(root)
    // The results keep the order of the dates. One file that cannot be read rejects the whole
    // list.
    return Promise.all(
      dates.map(async (date) => ({ date, meta: parseDigestFile(await read(digestRel(date)), date).meta })),
    )
  },

  async readDigest(date) {
    const root = await requireWikiRoot()
    // The date is checked before it becomes part of a path.
    assertDigestDate(date)
    // An open page may hold text that is not on disk yet, and the read below would miss it.
    await saveOpenPages(root, [digestRel(date)])
    return readFileIfPresent(root, digestRel(date))
  },

  async writeDigest(date, text) {
    const root = await requireWikiRoot()
    assertDigestDate(date)
    const rel = digestRel(date)
    await ensureDir(root, DIGEST_DIR)
    await saveOpenPages(root, [rel])
    // Replaces the whole briefing: the callback ignores what the page held. Open edits were stored
    // just before, so the change starts from the user's latest text.
    await changePageForTool(root, rel, 'all', () => text)
    // Comes last, so a write that fails is not announced.
    announceDigestWritten(date)
  },

  readTopicIntro: async () => readTopicIntro(await requireWikiRoot()),

  listResearchTopics: async () => (await loadWikiIndex()).byType.question.map(({ title }) => title),

  async listTopicSummaries() {
    const summaries = (await loadWikiIndex()).byType.output
    // A summary has one topic at most, stored as a link whose bare name is wanted here; without
    // one the list is empty.
    return summaries.map(({ title, topic }) => ({ title, topics: topic ? [unwrapLinkName(topic)] : [] }))
  },
}
