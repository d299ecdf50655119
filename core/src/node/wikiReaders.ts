// Reads the wiki folder in the assistant's process, directly from the disk. The daily briefing is the only file that it
// writes. A missing file or folder is not an error, and what does not belong to the wiki counts as missing. `root` must
// have its links resolved.

import { mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { realPathOf } from '../files/realPathOf.ts'
import { replaceFile } from '../files/replaceFile.ts'
import {
  assertDigestDate,
  DIGEST_DIR,
  type DigestEntry,
  digestDatesOf,
  digestRel,
  parseDigestFile,
} from '../tools/briefing/digest.ts'
import { parentTopicsOf } from '../tools/frontmatter.ts'
import type { TopicSummary } from '../tools/records.ts'
import { wikiKeepInHistory } from '../wiki/folder/history.ts'
import { present, safeJoin, wikiRefusal } from '../wiki/folder/pathGuard.ts'
import { NATIVE_TOPIC_SUFFIX, OUTPUTS_DIR, QUESTIONS_DIR, TOPIC_INTRO_REL } from '../wiki/folders.ts'

/** Returns the briefings, oldest first. */
export async function listDigestsFromDir(root: string): Promise<DigestEntry[]> {
  const names = await listNames(join(root, DIGEST_DIR))
  const entries: DigestEntry[] = []
  for (const date of digestDatesOf(names.map((name) => `${DIGEST_DIR}/${name}`))) {
    const text = await readDigestFromDir(root, date)
    if (text !== null) entries.push({ date, meta: parseDigestFile(text, date).meta })
  }
  return entries
}

export async function readDigestFromDir(root: string, date: string): Promise<string | null> {
  assertDigestDate(date)
  return readOptional(root, digestRel(date))
}

export async function writeDigestToDir(root: string, date: string, text: string): Promise<void> {
  assertDigestDate(date)
  await mkdir(join(root, DIGEST_DIR), { recursive: true })
  const file = await safeJoin(root, digestRel(date), true)
  // Words that the user wrote into the briefing while the application was closed exist nowhere else.
  if (present(file)) await wikiKeepInHistory(root, [digestRel(date)], 'all')
  await replaceFile(file, text)
}

export function readTopicIntroFromDir(root: string): Promise<string | null> {
  return readOptional(root, TOPIC_INTRO_REL)
}

/** Lists a topic once, even if it is stored in both forms. */
export async function listResearchTopicsFromDir(root: string): Promise<string[]> {
  const names = await listNames(join(root, QUESTIONS_DIR))
  return [...new Set(names.flatMap((name) => stemOf(name, '.md') ?? stemOf(name, NATIVE_TOPIC_SUFFIX) ?? []))]
}

export async function listTopicSummariesFromDir(root: string): Promise<TopicSummary[]> {
  const summaries: TopicSummary[] = []
  for (const name of await listNames(join(root, OUTPUTS_DIR))) {
    const title = stemOf(name, '.md')
    if (title === null) continue
    const text = await readOptional(root, `${OUTPUTS_DIR}/${name}`)
    if (text !== null) summaries.push({ title, topics: parentTopicsOf(text) })
  }
  return summaries
}

/** Returns the name without `ending`, whose case does not matter, or null if it has another one. */
function stemOf(name: string, ending: string): string | null {
  return name.slice(-ending.length).toLowerCase() === ending ? name.slice(0, -ending.length) : null
}

async function readOptional(root: string, rel: string): Promise<string | null> {
  const file = realPathOf(join(root, rel))
  return wikiRefusal(root, file) ? null : readFile(file, 'utf8').catch(nullIfMissing)
}

/** Returns the names in the folder, without hidden files and sub-folders. */
async function listNames(folder: string): Promise<string[]> {
  const entries = (await readdir(folder, { withFileTypes: true }).catch(nullIfMissing)) ?? []
  return entries.filter((entry) => !entry.isDirectory() && !entry.name.startsWith('.')).map(({ name }) => name)
}

function nullIfMissing(error: NodeJS.ErrnoException): null {
  if (error.code !== 'ENOENT') throw error
  return null
}
