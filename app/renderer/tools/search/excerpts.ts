// Cuts a found passage down to a budget of characters, around the sentence that shares most with the question: the
// model that reads the results pays for every character. Budgets count code points, offsets UTF-16 units.

/** The budgets by the rank of the result; later ranks get the last one. */
const EXCERPT_BUDGETS = [1400, 1000, 1000, 900, 900, 900] as const

/** A cut without a best sentence looks for a sentence's end in the last tenth of the budget. */
const SENTENCE_CUT_RATIO = 0.9

const EXCERPT_STOP_WORDS: ReadonlySet<string> = new Set(
  'about according author book does from have into that the their these this what when where which with why'.split(' '),
)

/** Chinese has no blanks between words, so a longer run stands for all its pieces of these lengths. */
const HAN_TERM_LENGTHS = [4, 3, 2] as const

const SENTENCE_END = /[.!?。！？…]["'”’)\]]*/g
const SPAN_END = /[.!?。！？…]+["'”’)\]]*|[\r\n]+/g

/** `end` is the offset after the last character. */
export interface Span {
  start: number
  end: number
}

export function excerptForRank(text: string, rank: number, question = ''): string {
  return excerptWithBudget(text, budgetForRank(rank), question)
}

export function budgetForRank(rank: number): number {
  return EXCERPT_BUDGETS[rank] ?? EXCERPT_BUDGETS[5]
}

export function excerptWithBudget(text: string, budget: number, question = ''): string {
  if (text.length <= budget) return text
  const span = bestSpan(text, question)
  if (span) return expandSpanToBudget(text, span, budget)
  const head = takeCodePoints(text, budget)
  const lastEnd = endsOf(head, SENTENCE_END).at(-1)
  return lastEnd !== undefined && lastEnd >= Math.floor(budget * SENTENCE_CUT_RATIO) ? head.slice(0, lastEnd) : head
}

/** Returns the question's terms in lower case, the longest first. */
export function queryTerms(question: string): string[] {
  const runs: string[] = question.toLocaleLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const terms = runs.flatMap((run) => {
    if (run.length <= HAN_TERM_LENGTHS[0] || !/^\p{Script=Han}+$/u.test(run)) return run
    return HAN_TERM_LENGTHS.flatMap((length) =>
      Array.from({ length: run.length - length + 1 }, (_, start) => run.slice(start, start + length)),
    )
  })
  return [...new Set(terms)]
    .filter((term) => term.length >= 2 && !EXCERPT_STOP_WORDS.has(term))
    .sort((a, b) => b.length - a.length)
}

export function sentenceSpans(text: string): Span[] {
  return [...endsOf(text, SPAN_END), text.length]
    .map((end, index, ends) => ({ start: ends[index - 1] ?? 0, end }))
    .filter(({ start, end }) => text.slice(start, end).trim() !== '')
}

/**
 * Finds the sentence that shares most with the question. A long term says much more than several short ones, so each
 * counts by the square of its length.
 */
export function bestSpan(text: string, question: string): Span | null {
  const terms = queryTerms(question)
  let best: Span | null = null
  let bestScore = 0
  for (const span of sentenceSpans(text)) {
    // The sentence is cut out before it is lower-cased, since that can change a text's length.
    const sentence = text.slice(span.start, span.end).toLocaleLowerCase()
    const score = terms.reduce((sum, term) => sum + (sentence.includes(term) ? term.length ** 2 : 0), 0)
    if (score > bestScore) [best, bestScore] = [span, score]
  }
  return best
}

/** Adds whole sentences, the next and the previous in turn, while they fit. */
export function expandSpanToBudget(text: string, span: Span, budget: number): string {
  const spans = sentenceSpans(text)
  let first = spans.findIndex(({ start, end }) => start === span.start && end === span.end)
  if (first < 0) return takeCodePoints(text, budget)
  let last = first
  const between = (from: number, to: number) => text.slice(spans[from]?.start, spans[to]?.end)
  const fits = (from: number, to: number) => from >= 0 && to < spans.length && [...between(from, to)].length <= budget
  if (!fits(first, last)) return takeCodePoints(text.slice(span.start), budget)
  for (;;) {
    const takesNext = fits(first, last + 1)
    if (takesNext) last++
    if (fits(first - 1, last)) first--
    else if (!takesNext) return between(first, last)
  }
}

export function takeCodePoints(text: string, count: number): string {
  return count <= 0 ? '' : [...text.slice(0, 2 * count)].slice(0, count).join('')
}

function endsOf(text: string, pattern: RegExp): number[] {
  return [...text.matchAll(pattern)].map((match) => match.index + match[0].length)
}
