// The daily briefings of the wiki folder, as the screens read them. The tools have a reader of their own in `core`;
// the two agree on every file that the program writes.

import { DIGEST_DIR, type DigestMeta, digestRel, timeOf } from '@quillmere/core/tools/briefing/digest.ts'
import { unquoted } from '@quillmere/core/wiki/yamlSubset.ts'
import { inPageQueue } from '../wiki/changePage.ts'
import { pageHead, setFrontmatterKey, splitMarkdownFrontmatter } from '../wiki/format/frontmatter.ts'
import { listTree, readFile } from '../wiki/wikiService.ts'

/** The event that a tool's write of a briefing sends on the window, with `{ date }` as its detail. */
export const DIGEST_WRITTEN_EVENT = 'quillmere:digest-written'

const DIGEST_FILE = new RegExp(`^${DIGEST_DIR}/(\\d{4}-\\d{2}-\\d{2})\\.[mM][dD]$`)

export interface DigestDoc {
  meta: DigestMeta
  body: string
}

export function announceDigestWritten(date: string): void {
  window.dispatchEvent(new CustomEvent(DIGEST_WRITTEN_EVENT, { detail: { date } }))
}

/** An event without a date may mean any day. Returns the way to stop listening. */
export function onDigestWritten(listener: (date: string | undefined) => void): () => void {
  const onEvent = (event: Event) => listener((event as CustomEvent<{ date?: string } | null>).detail?.date)
  window.addEventListener(DIGEST_WRITTEN_EVENT, onEvent)
  return () => window.removeEventListener(DIGEST_WRITTEN_EVENT, onEvent)
}

/** Returns the days that have a briefing, oldest first. */
export async function listDigestDates(root: string): Promise<string[]> {
  const files = (await listTree(root)).filter(({ isDir }) => !isDir)
  return [...new Set(files.flatMap(({ relPath }) => DIGEST_FILE.exec(relPath)?.[1] ?? []))].sort()
}

/** Returns null when the file cannot be read. Waits for a save that is under way, such as that of a tab just closed. */
export function loadDigestDoc(root: string, date: string): Promise<DigestDoc | null> {
  const rel = digestRel(date)
  return inPageQueue(root, rel, () => readFile(root, rel)).then(
    (text) => parseDigestDoc(text, date),
    () => null,
  )
}

export function parseDigestDoc(text: string, date: string): DigestDoc {
  const { block, body } = splitMarkdownFrontmatter(text)
  function stored(key: string): string | null {
    const line = block?.find((candidate) => candidate.startsWith(`${key}:`))
    return unquoted(line?.slice(key.length + 1) ?? '') || null
  }
  const meta = {
    date,
    windowStart: timeOf(stored('window_start')),
    windowEnd: timeOf(stored('window_end')),
    generatedAt: timeOf(stored('generated_at')),
    generator: stored('generator'),
    editedByUser: stored('edited_by_user') === 'true',
  }
  return { meta, body: body.replace(/^\n+/, '') }
}

/** Returns the frontmatter of a briefing that the user has edited. Its other lines stay as they are. */
export function editedDigestHead(head: string): string {
  return pageHead(setFrontmatterKey(head, 'edited_by_user', 'true'))
}
