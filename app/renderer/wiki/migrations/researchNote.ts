// A topic page used to have a text of its own. When such a topic is opened, that text becomes one of its summaries.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { NATIVE_TOPIC_FORMAT, OUTPUTS_DIR } from '@quillmere/core/wiki/folders.ts'
import { extractLinkNames } from '@quillmere/core/wiki/pageLinks.ts'
import { currentUiLanguage } from '../../i18n/index.ts'
import { changePage } from '../changePage.ts'
import { pageHead, readPageMeta, setQuestionBookIds } from '../format/frontmatter.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { splitFrontmatter } from '../format/parsePage.ts'
import { withPagesHeld } from '../pageWriteHolds.ts'
import { freshWikiIndex, refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { markUserEdited, readReviewState } from '../review/pageState.ts'
import { pendingChanges } from '../review/pendingChanges.ts'
import { createTopicOutput } from '../topics/topicOutputs.ts'
import { topicOutputs, unambiguousTopicName } from '../topics/topicRelations.ts'
import { readFile } from '../wikiService.ts'
import { isEmptyNote, sameBodyText, withAddressesMoved } from './pageEdits.ts'

const RESEARCH_NOTES_NAMES: Readonly<Record<UiLanguage, string>> = { zh: '研究笔记', en: 'Research notes' }

export interface ConvertedNote {
  /** The path of the new summary; null when the note was empty. */
  outputRel: string | null
  /** The topic page's new text. */
  topic: string
}

/**
 * Makes a summary of the topic's note. Returns null when the topic has no note any more. Open views of the topic read
 * it again by themselves, and the index is fresh afterwards. Runs for one topic take turns, and a run after a failed
 * one reuses the summary that it left.
 */
export async function convertResearchNote(root: string, topicRel: string): Promise<ConvertedNote | null> {
  let outputRel: string | null = null
  async function moveNoteOut(text: string): Promise<string> {
    const native = parseNativeTopicDoc(text)
    if (native?.noResearchNote) return text
    const { body } = splitFrontmatter(text)
    const isEmpty = native ? isEmptyNote(native) : body.trim() === ''
    outputRel = isEmpty ? null : await summaryOf(root, topicRel, body)
    if (outputRel) await carryReview(root, topicRel, text, outputRel)
    return clearResearchNote(text, body)
  }
  const onWritten = ({ after }: { after: string }) => markUserEdited(root, topicRel, after).catch(() => {})
  const { before, after } = await withPagesHeld(root, [topicRel], () =>
    changePage(root, topicRel, moveNoteOut, { onWritten }),
  )
  if (after === before) return null
  await refreshWikiTreeAndIndex()
  return { outputRel, topic: after }
}

async function summaryOf(root: string, topicRel: string, note: string): Promise<string> {
  const name = RESEARCH_NOTES_NAMES[currentUiLanguage()]
  const body = asSummaryBody(note, topicRel)
  const index = await freshWikiIndex(root)
  for (const { rel } of topicOutputs(index, topicRel)) {
    if (sameBodyText(await readFile(root, rel), `---\n---\n${body}`)) return rel
  }
  return createTopicOutput(root, unambiguousTopicName(index, topicRel), index.byRel.keys(), { name, body })
}

function asSummaryBody(note: string, topicRel: string): string {
  return withAddressesMoved(note.replace(/^(?:[ \t]*\r?\n)+/, ''), topicRel, `${OUTPUTS_DIR}/note.md`)
}

/**
 * Lets the assistant's changes to the note wait for review in the summary: otherwise what they replaced could never be
 * brought back.
 */
async function carryReview(root: string, topicRel: string, topic: string, outputRel: string): Promise<void> {
  const state = await readReviewState(root, topicRel)
  if (state?.reviewSnapshot == null || pendingChanges(state, topic).length === 0) return
  const summary = await readFile(root, outputRel)
  const reviewed = asSummaryBody(splitFrontmatter(state.reviewSnapshot).body, topicRel)
  await markUserEdited(root, outputRel, summary, pageHead(summary) + reviewed)
}

/** Returns the topic page without its note. The sources that only the note cited stay with the topic. */
function clearResearchNote(text: string, note: string): string {
  const { bookIds } = readPageMeta(text)
  const cited = extractLinkNames(note).flatMap((name) => bookIdOfTarget(name) ?? [])
  const page = cited.every((id) => bookIds.includes(id)) ? text : setQuestionBookIds(text, [...bookIds, ...cited])
  return serializeNativeTopicDoc({
    ...(parseNativeTopicDoc(page) ?? { format: NATIVE_TOPIC_FORMAT, version: 1, head: pageHead(page) }),
    doc: { type: 'doc', content: [{ type: 'paragraph' }] },
    noResearchNote: true,
  })
}
