// The words that the user has typed since the assistant read a page. A tool that rewrites a page writes it from what it
// has read, so these words are merged into its text.

import { pageHead } from '../format/frontmatter.ts'
import { useWikiStore } from '../useWikiStore.ts'

interface Change {
  before: string
  after: string
}

/** `before` is the text that the assistant has read, `after` the one that the user saved last. */
interface TypedPage extends Change {
  root: string
  rel: string
  /** What others have changed between the user's saves. */
  changesOfOthers: Change[]
  /** Whether the user has typed there after the assistant had read the page in its present turn. */
  isTypedAfterRead: boolean
}

let typedPages: TypedPage[] = []
/** The files that the assistant has read or written since the user's last message. */
const readPaths = new Set<string>()
/** The same since its turn began: what it has read stays with it when the user adds a message. */
const pathsReadInTurn = new Set<string>()

useWikiStore.subscribe(({ lastRelMoves }, old) => {
  if (!lastRelMoves || lastRelMoves === old.lastRelMoves) return
  const { root, moves } = lastRelMoves
  for (const page of typedPages) {
    if (page.root === root) page.rel = moves.find(({ from }) => from === page.rel)?.to ?? page.rel
  }
})

/** Call this for each save of an open page. The state of a module alone is nothing typed. */
export function noteUserSave(root: string, rel: string, { before, after }: Change, isTyped = true): void {
  const isTypedAfterRead = isTyped && isAmong(pathsReadInTurn, rel)
  const page = typedPageAt(root, rel)
  if (page) {
    if (page.after !== before) page.changesOfOthers.push({ before: page.after, after: before })
    page.after = after
    page.isTypedAfterRead ||= isTypedAfterRead
  } else if (isTyped) typedPages.push({ root, rel, before, after, changesOfOthers: [], isTypedAfterRead })
}

/**
 * Call this when the assistant reads a page or writes it anew. `path` can have any form that its tools take. Words below
 * the first `lines` are still unknown to it.
 */
export function notePageRead(path: string, lines = Number.POSITIVE_INFINITY): void {
  const read = `/${path.trim().replace(/^@/, '').replaceAll('\\', '/')}`
  readPaths.add(read)
  pathsReadInTurn.add(read)
  typedPages = typedPages.filter(({ rel, after }) => !leadsTo(read, rel) || after.trimEnd().split('\n').length > lines)
}

/** Call this when the assistant gets a message from the user. */
export function forgetReadPages(): void {
  readPaths.clear()
}

/** Call this when a message of the user begins a turn. */
export function forgetLastTurn(): void {
  pathsReadInTurn.clear()
  for (const page of typedPages) page.isTypedAfterRead = false
}

/** Returns whether the assistant has read the page in its turn, but not what was typed there since. */
export function hasTypedSinceRead(root: string, rel: string): boolean {
  const page = typedPageAt(root, rel)
  return page?.isTypedAfterRead === true && page.before !== page.after
}

/**
 * Returns the page `current` as the assistant has `rewritten` it, with what the user has typed since it read that.
 * Returns null if the assistant must read the page first.
 */
export async function withTypedWords(
  root: string,
  rel: string,
  current: string,
  rewritten: string,
): Promise<string | null> {
  const page = typedPageAt(root, rel)
  if (!page || page.before === current) return rewritten
  if (!isAmong(readPaths, rel)) return null
  // The merge brings the editor's schema along, which the application's start must not wait for.
  const { mergeRewrittenText } = await import('../review/mergeRewrittenText.ts')
  // Texts whose headers were all changed cannot be merged.
  const withNewHead = (text: string) => pageHead(rewritten) + text.slice(pageHead(text).length)
  const merge = (base: string, typed: string, other: string) =>
    mergeRewrittenText(withNewHead(base), withNewHead(typed), withNewHead(other), rel)
  let known = page.before
  for (const { before, after } of [...page.changesOfOthers, { before: page.after, after: current }]) {
    if (before !== after) known = merge(before, known, after) ?? known
  }
  return merge(known, current, rewritten)
}

function typedPageAt(root: string, rel: string): TypedPage | undefined {
  return typedPages.find((page) => page.root === root && page.rel === rel)
}

function isAmong(paths: ReadonlySet<string>, rel: string): boolean {
  return [...paths].some((path) => leadsTo(path, rel))
}

function leadsTo(path: string, rel: string): boolean {
  return path.endsWith(`/${rel}`) || path.endsWith(`/${encodeURI(rel)}`)
}
