// Cuts a page's body into runs of non-blank lines, by which its paragraphs are numbered. Blank lines inside a code
// block or a formula begin new runs too, so each line says whether it lies in one.

import { FENCE_OPENING } from '@quillmere/core/wiki/codeFences.ts'
import { isBlankLine, lineAt } from '@quillmere/core/wiki/headerLines.ts'
import { matchMathBlock } from '@quillmere/core/wiki/math.ts'

export interface RunLine {
  /** The line without its line end. */
  content: string
  /** The offset of the line in the body. */
  offset: number
  /** True if the line belongs to fenced code or to a formula, their delimiters included. */
  isVerbatim: boolean
}

export interface Run {
  /** The run's number, from 1. */
  number: number
  lines: RunLine[]
}

const FENCE_CLOSING = /^[ \t]*(`{3,}|~{3,})[ \t]*$/

export function runsOf(body: string): Run[] {
  const runs: Run[] = []
  let startsRun = true
  for (const line of linesOf(body)) {
    const isBlank = isBlankLine(line.content)
    if (startsRun && !isBlank) runs.push({ number: runs.length + 1, lines: [] })
    if (!isBlank) runs.at(-1)?.lines.push(line)
    startsRun = isBlank
  }
  return runs
}

function* linesOf(body: string): Generator<RunLine> {
  let fence: string | undefined
  let formulaEnd = 0
  for (let offset = 0; offset < body.length; ) {
    const { content, end } = lineAt(body, offset)
    const wasInFence = fence !== undefined
    if (fence !== undefined) {
      if (FENCE_CLOSING.exec(content)?.[1]?.startsWith(fence)) fence = undefined
    } else if (offset >= formulaEnd) {
      fence = FENCE_OPENING.exec(content)?.[1]
      if (content.startsWith('$$')) formulaEnd = offset + (matchMathBlock(body.slice(offset))?.length ?? 0)
    }
    yield { content, offset, isVerbatim: wasInFence || fence !== undefined || offset < formulaEnd }
    offset += content.length + end.length
  }
}
