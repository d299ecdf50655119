// Cuts an answer's markdown into parts that are parsed and drawn each by itself. While the answer grows only its last
// parts change, so the work for a new piece does not grow with the answer.

import { Lexer, type MarkedToken } from 'marked'

export interface AnswerPart {
  kind: 'prose' | 'list' | 'table' | 'code'
  /**
   * The pieces of the part: one block, a list's items, a table's rows in batches with the table's head in each, or the
   * plain lines of code.
   */
  pieces: string[]
  /** The first number of a numbered list. */
  start?: number
  /** True when the part defines a link or a footnote, which any other part may use. */
  hasDefinition: boolean
}

const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m
const LINES_PER_PIECE = 16
/**
 * The number of blocks at the end that may still change. An unfinished line can join the block before it: "2" may
 * become the next item of a list.
 */
const OPEN_BLOCKS = 2

/**
 * Returns a function that splits an answer as it grows. Make one for each answer. Parts that further text can no longer
 * change are the same objects in each call.
 */
export function createAnswerSplitter(): (markdown: string) => AnswerPart[] {
  let settled = { text: '', parts: [] as AnswerPart[] }
  return (markdown) => {
    const text = markdown.replaceAll('\r\n', '\n')
    if (!text.startsWith(settled.text)) settled = { text: '', parts: [] }
    const tokens = new Lexer({ gfm: true }).blockTokens(text.slice(settled.text.length), []) as MarkedToken[]
    const blocks = tokens.filter(({ type }) => type !== 'space')
    const parts = [...settled.parts, ...blocks.map(partOf)]

    const firstOpen = blocks.at(-OPEN_BLOCKS)
    if (!firstOpen) return parts
    const open = tokens.slice(tokens.indexOf(firstOpen)).reduce((all, { raw }) => all + raw, '')
    // The lexer does not always return its source unchanged. Then this call settles no parts.
    if (text.endsWith(open)) settled = { text: text.slice(0, -open.length), parts: parts.slice(0, -OPEN_BLOCKS) }
    return parts
  }
}

function partOf(token: MarkedToken): AnswerPart {
  const part = piecesOf(token)
  const prose = part.kind === 'code' ? [] : part.pieces
  return {
    ...part,
    hasDefinition: prose.some((piece) => DEFINITION.test(piece)),
  }
}

function piecesOf(token: MarkedToken): Pick<AnswerPart, 'kind' | 'pieces' | 'start'> {
  switch (token.type) {
    case 'list':
      return {
        kind: 'list',
        pieces: token.items.map(({ raw }) => raw),
        ...(token.start !== '' && { start: token.start }),
      }
    case 'table': {
      const [head, rule, ...rows] = token.raw.trimEnd().split('\n')
      return { kind: 'table', pieces: inBatches(rows).map((batch) => `${head}\n${rule}\n${batch}`) }
    }
    case 'code':
      return { kind: 'code', pieces: inBatches(token.text.split('\n')) }
    default:
      return { kind: 'prose', pieces: [token.raw] }
  }
}

/** Joins the lines in batches, at least one even if there are no lines. */
function inBatches(lines: string[]): string[] {
  const length = Math.max(1, Math.ceil(lines.length / LINES_PER_PIECE))
  return Array.from({ length }, (_, n) => `${lines.slice(n * LINES_PER_PIECE, (n + 1) * LINES_PER_PIECE).join('\n')}\n`)
}
