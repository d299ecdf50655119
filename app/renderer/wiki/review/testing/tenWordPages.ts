// Random pages of only ten words, so that every word, line and block stands in several places.

import type { Random } from '@quillmere/core/testing/seededRandom.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { serializeNativeTopicDoc } from '../../format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../../format/topicDocSchema.ts'
import { wordsOfNode } from '../blockPartners.ts'

export interface PageBlock {
  form: '' | '## ' | '- ' | '1. ' | '- [ ] ' | '> ' | ':::note' | '| '
  /** The items of a list, the rows of a table, the paragraphs of a quote. */
  lines: string[]
  /** Every list has a heading: two lists with nothing between them would be read as one. */
  heading?: string
}

export type WordCounts = Map<string, number>

const WORDS = ['swim', 'read', 'walk', 'lake', 'cold', 'very', 'mine', 'snow', 'deep', 'calm']
const LISTS = ['- ', '1. ', '- [ ] '] as const
const FORMS = ['', '', '## ', '> ', ':::note', '| ', ...LISTS] as const

/** Each kind of page is written and merged in its own way. */
export const PAGE_KINDS = [
  { name: 'a page', rel: 'concepts/Lake.md', write: writtenPage },
  {
    name: 'a topic',
    rel: 'questions/Lake.md',
    write: (blocks: readonly PageBlock[]) => serializeNativeTopicDoc(toNativeTopicDoc(writtenPage(blocks))),
  },
]

export function randomLine(random: Random): string {
  return Array.from({ length: 1 + random.below(4) }, () => random.pick(WORDS)).join(' ')
}

export function randomBlock(random: Random): PageBlock {
  const form = random.pick(FORMS)
  const lines = Array.from({ length: holdsLines(form) ? 1 + random.below(3) : 1 }, () => randomLine(random))
  return LISTS.some((list) => list === form) ? { form, lines, heading: randomLine(random) } : { form, lines }
}

/** A word is put in, taken out or replaced, or a line is added or removed. */
export function editedBlock(random: Random, { lines, ...block }: PageBlock): PageBlock {
  const index = random.below(lines.length)
  const words = (lines[index] ?? '').split(' ')
  const place = random.below(words.length)
  const edits = [
    lines.with(index, words.toSpliced(place, random.below(2), random.pick(WORDS)).join(' ')),
    lines.with(index, words.length > 1 ? words.toSpliced(place, 1).join(' ') : randomLine(random)),
  ]
  if (holdsLines(block.form)) edits.push(lines.toSpliced(index + random.below(2), 0, randomLine(random)))
  if (lines.length > 1) edits.push(lines.toSpliced(index, 1))
  return { ...block, lines: random.pick(edits) }
}

export function countWords(text: string): WordCounts {
  const found = text.match(new RegExp(`(?<![a-z])(?:${WORDS.join('|')})(?![a-z])`, 'g')) ?? []
  return new Map(WORDS.map((word) => [word, found.filter((other) => other === word).length]))
}

export function countWordsIn(blocks: readonly EditorNode[]): WordCounts {
  return countWords(blocks.map(wordsOfNode).join('\n'))
}

function holdsLines(form: PageBlock['form']): boolean {
  return form !== '' && form !== '## '
}

function writtenPage(blocks: readonly PageBlock[]): string {
  return `${blocks.map(written).join('\n\n')}\n`
}

function written({ form, lines, heading }: PageBlock): string {
  if (heading) return `### ${heading}\n\n${written({ form, lines })}`
  if (form === ':::note') return `:::note\n${lines.join('\n\n')}\n:::`
  if (form === '| ') {
    const rows = lines.map((line) => `| ${line.includes(' ') ? line.replace(' ', ' | ') : `${line} |`} |\n`)
    return `| a | b |\n| --- | --- |\n${rows.join('')}`.trimEnd()
  }
  return lines
    .map((line, index) => (form === '1. ' ? `${index + 1}. ` : form) + line)
    .join(form === '> ' ? '\n>\n' : '\n')
}
