// The texts for the model about a reading by the table of contents: what it was given, and how to answer from that.

import { type BookStructure, chapterLabel, type StoredChapter, tocEntries } from './bookStructure.ts'

const SKELETON_NOTE =
  '已按目录顺序提供全书骨架：完整目录 + 每个正文章节的标题，不含正文内容。作答请按书的大板块（part/section/阶段性主题）分组归纳，不要逐章各写一句；每个板块写 2-4 句概括，合并引用该板块内代表性章节条目，一句可并列多个 [[cite:src_N]]；引用哪章的条目就只支撑该章相关的陈述，勿张冠李戴；骨架仅覆盖全书结构，不得仅凭章节标题作答——板块实质内容须先补充定向语义检索取得正文证据，至多 1-2 轮并发检索（预算仅 4 次），然后必须 submit_answer，不得反复串行试探；结尾允许少量综合句，但须明确标注为"综合概括"；引用章节时使用章节标题原文中的编号/名称，不要自行为章节重新编号。'

/**
 * Fits each text it is added to, since `readBook` takes samples only after the titles were found
 * uninformative.
 */
const LOW_INFO_TITLES_NOTE = '目录标题信息量低，已提供样本章；请以定向语义检索补齐主要板块后再作答。'

/**
 * A book without entries gets a line that says so, so the texts built on this one never start with
 * a blank.
 */
export function tocText(structure: BookStructure): string {
  const lines = tocEntries(structure).map(({ label, href }) => `- ${label} (${href})`)
  return lines.length > 0 ? `目录：\n${lines.join('\n')}` : '目录：未提供'
}

export function exactChapterText(structure: BookStructure, targetRef: string): string {
  return `${tocText(structure)}\n\n精确章节：${targetRef}`
}

/**
 * Lists the chapters that were found, not the references asked for. The last paragraph tells the
 * model to trust this list over the range in the question and to point out the difference.
 */
export function chapterSetText(structure: BookStructure, chapters: readonly StoredChapter[]): string {
  return [
    tocText(structure),
    `本部分包含以下章节：\n${chapters.map((chapter) => `- ${chapterLabel(chapter)}`).join('\n')}`,
    '注意：以上章节列表为目录解析得出的真实范围；若用户问题中提及的章节范围与此不符，以此结构为准，并在回答中指出差异。',
  ].join('\n\n')
}

export function skeletonText(structure: BookStructure): string {
  return `${SKELETON_NOTE}\n\n${tocText(structure)}`
}

/**
 * The flag changes just the name given to the sample; the advice that follows is the same.
 */
export function sampleText(structure: BookStructure, isIntroduction: boolean): string {
  const sample = isIntroduction ? 'Introduction（或前言/序言）正文' : '首个正文章节样本'
  const note = `已提供目录和${sample}。概述请聚焦核心问题、主要结构与核心框架；材料足够时直接 submit_answer，只针对明确缺口继续检索，不要默认补充作者履历或逐章、逐周细节。`
  return `${tocText(structure)}\n\n${note}${LOW_INFO_TITLES_NOTE}`
}
