// The words that the user has typed since the assistant read a page. A tool that rewrites a page writes it from what it
// has read, so these words are merged into its text.

import { pageHead } from '../format/frontmatter.ts'
import { useWikiStore } from '../useWikiStore.ts'

interface TypedPage {
  root: string
  rel: string
  /** The user's saves. Between two of them, others have changed the page. */
  saves: Array<{ before: string; after: string }>
}

let typedPages: TypedPage[] = []
/** The files that the assistant has read or written since the user's last message. */
const readPaths = new Set<string>()

useWikiStore.subscribe(({ lastRelMoves }, old) => {
  if (!lastRelMoves || lastRelMoves === old.lastRelMoves) return
  const { root, moves } = lastRelMoves
  for (const page of typedPages) {
    if (page.root === root) page.rel = moves.find(({ from }) => from === page.rel)?.to ?? page.rel
  }
})

/** Call this for each save of an open page. The state of a module alone is nothing typed. */
export function noteUserSave(root: string, rel: string, before: string, after: string, isTyped: boolean): void {
  const page = typedPages.find((typed) => typed.root === root && typed.rel === rel)
  const last = page?.saves.at(-1)
  if (last?.after === before) last.after = after
  else if (isTyped && page) page.saves.push({ before, after })
  else if (isTyped) typedPages.push({ root, rel, saves: [{ before, after }] })
}

/** Call this when the assistant reads or writes a whole page. `path` can have any form that its tools take. */
export function notePageRead(path: string): void {
  const read = `/${path.trim().replace(/^@/, '').replaceAll('\\', '/')}`
  readPaths.add(read)
  typedPages = typedPages.filter(({ rel }) => !leadsTo(read, rel))
}

/** Call this when the assistant gets a message from the user. */
export function forgetReadPages(): void {
  readPaths.clear()
}

/**
 * Returns the page that the assistant has `rewritten`, with what the user has typed since it read that. Returns null if
 * the assistant must read the page first.
 */
export async function withTypedWords(root: string, rel: string, rewritten: string): Promise<string | null> {
  const page = typedPages.find((typed) => typed.root === root && typed.rel === rel)
  if (!page) return rewritten
  if (![...readPaths].some((path) => leadsTo(path, rel))) return null
  // The merge brings the editor's schema along, which the application's start must not wait for.
  const { mergeRewrittenText } = await import('../review/mergeRewrittenText.ts')
  const withNewHead = (text: string) => pageHead(rewritten) + text.slice(pageHead(text).length)
  let merged: string | null = rewritten
  for (const { before, after } of page.saves) {
    if (merged !== null) merged = mergeRewrittenText(withNewHead(before), withNewHead(after), merged, rel)
  }
  return merged
}

function leadsTo(path: string, rel: string): boolean {
  return path.endsWith(`/${rel}`) || path.endsWith(`/${encodeURI(rel)}`)
}
