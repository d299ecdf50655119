// A wiki folder with one topic that has summaries, a concept, and a source of every kind.

import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { epub } from '../tools/books.ts'
import { pdf } from '../tools/pdfs.ts'
import type { WikiOptions } from './wikiWindow.ts'

/**
 * Counts from 1, so `numbered(12, …)` passes 1 to 12 and the texts number pages as a reader would.
 */
const numbered = (count: number, line: (number: number) => string) =>
  Array.from({ length: count }, (_, n) => line(n + 1))

/**
 * Tests compare whole files with this result, so the blank line after the header and the single
 * line break at the end count too.
 */
export const pageOfTopic = (topic: string, body: string) => `---\ntopic: ${topic}\n---\n\n${body}\n`

/** Returns a topic as the application makes it: without a research note. */
export function topicFile(title: string, bookIds: readonly string[] = []): Record<string, string> {
  // The ids are joined without quotes: `['ice', 'talk']` gives `book_ids: [ice, talk]`, and no ids
  // give `[]`. An id must therefore contain no comma or bracket.
  const head = `---\nstatus: 部分回答\nbook_ids: [${bookIds.join(', ')}]\n---\n`
  const doc = { type: 'doc', content: [{ type: 'paragraph' }] }
  const topic = { format: 'quillmere-topic', version: 1, head, doc, noResearchNote: true }
  return { [`questions/${title}.tiptap.json`]: JSON.stringify(topic) }
}

/**
 * Each call makes a new temporary folder with the two book files, and the rows point to them by
 * path. The article has its text in `content_raw` instead, and the transcript has neither a file
 * nor a text here.
 */
export function lakesFolder(): Required<Pick<WikiOptions, 'files' | 'rows'>> {
  const shelf = mkdtempSync(join(tmpdir(), 'quillmere-shelf-'))
  const [walden, survey] = [join(shelf, 'Walden.epub'), join(shelf, 'Survey.pdf')]
  // The words after the number let a search for "paragraph 1 " tell the first paragraph from the
  // tenth or the hundredth.
  const paragraphs = (name: string) => numbered(150, (n) => `<p>${name}, paragraph ${n} of many.</p>`).join('')
  writeFileSync(walden, epub({ title: 'Walden', pages: [`<h1>The Ponds</h1>${paragraphs('Ponds')}`] }))
  writeFileSync(survey, pdf(numbered(12, (n) => `Survey, page ${n}`).map((line) => ({ lines: [line] }))))

  const book = { created_at: Date.UTC(2026, 2, 3) }
  return {
    files: {
      ...topicFile('Lakes', ['walden', 'survey', 'ice', 'talk']),
      '输出/Phosphorus.md': pageOfTopic('Lakes', '## Inflow\n\nIt comes with the rain.\n\nSee [[Weeds]].'),
      '输出/Weeds.md': pageOfTopic('Lakes', 'Weeds keep the water clear.'),
      '输出/Mud.md': pageOfTopic('Lakes', 'Mud remembers.'),
      'concepts/Turnover.md': pageOfTopic('Lakes', 'Twice a year. See [[Weeds]] and [[Mud]].'),
    },
    rows: {
      books: [
        { ...book, id: 'walden', title: 'Walden', format: 'epub', file_path: walden },
        { ...book, id: 'survey', title: 'Survey', format: 'pdf', file_path: survey },
        { ...book, id: 'ice', title: 'On Ice', format: 'article', file_path: 'https://a.org/ice' },
        { ...book, id: 'talk', title: 'A Talk', format: 'transcript', file_path: '/talk.mp3' },
      ],
      content_raw: [{ book_id: 'ice', raw_text: paragraphs('Ice') }],
    },
  }
}
