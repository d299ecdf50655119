// The topic-intro file, which says in one line what each topic is about. It is made with its first line.

import { lineBreakOf } from '@quillmere/core/lineBreakOf.ts'
import { TOPIC_INTRO_REL } from '@quillmere/core/wiki/folders.ts'
import { changeOrCreatePage } from '../changePage.ts'
import { treeFileTitles } from '../pages/pageNames.ts'
import { listTree, readFileIfPresent } from '../wikiService.ts'
import {
  appendIntro,
  introLine,
  type RemovedIntro,
  removeIntros,
  restoreIntros,
  TOPIC_INTRO_HEADER,
} from './introLines.ts'

/** Returns null when the file does not exist. Throws when it cannot be read, so that nobody saves over it. */
export function readTopicIntro(root: string): Promise<string | null> {
  return readFileIfPresent(root, TOPIC_INTRO_REL)
}

/**
 * Saves the text of the file. `base` is the text that the user began with. Lines that the file has gained since are
 * kept, at the end.
 */
export function saveTopicIntro(root: string, text: string, base: string): Promise<void> {
  const linesOf = (file: string) => file.split(/\r?\n/)
  const known = new Set([...linesOf(base), ...linesOf(text), ''])
  return changeIntroFile(root, (now) => {
    const gained = linesOf(now ?? '').filter((line) => !known.has(line))
    const lines = gained.length === 0 ? linesOf(text) : [...linesOf(text.trimEnd()), ...gained, '']
    // The text gets the file's line ends again, since a text field knows only one kind.
    return lines.join(lineBreakOf(base))
  })
}

/** Adds a topic's line and returns it; null when the topic already has one, which stays as it is. */
export async function addTopicIntro(root: string, title: string, intro: string): Promise<string | null> {
  const { before, after } = await changeOrCreatePage(root, TOPIC_INTRO_REL, async (text) =>
    appendIntro(text, title, intro, await pageTitlesFor(root, text)),
  )
  return after === before ? null : introLine(title, intro)
}

/** Removes a line that `addTopicIntro` returned, unless the user has changed it since. */
export function dropIntroLine(root: string, line: string): Promise<void> {
  return rewriteTopicIntro(root, (text) => {
    const lines = text.split(/(?<=\n)/)
    const at = lines.findLastIndex((other) => other.trimEnd() === line)
    return at < 0 ? text : lines.toSpliced(at, 1).join('')
  })
}

/** Removes the topics' lines and returns them, for `restoreTopicIntros`. */
export async function dropTopicIntros(root: string, titles: readonly string[]): Promise<RemovedIntro[]> {
  let removed: RemovedIntro[] = []
  await changeIntroFile(root, async (text) => {
    const rest = text === null ? null : removeIntros(text, titles, await pageTitlesFor(root, text))
    removed = rest?.removed ?? []
    return rest?.text ?? null
  })
  return removed
}

/** Puts the lines back, and creates the file again if it was deleted meanwhile. */
export async function restoreTopicIntros(root: string, removed: readonly RemovedIntro[]): Promise<void> {
  if (removed.length === 0) return
  await changeIntroFile(root, async (text) =>
    text === null
      ? [TOPIC_INTRO_HEADER, ...removed.map(({ line }) => line), ''].join('\n')
      : restoreIntros(text, removed, await pageTitlesFor(root, text)),
  )
}

/** Changes the text of the file. Does nothing when it does not exist. */
export function rewriteTopicIntro(root: string, transform: (text: string) => string): Promise<void> {
  return changeIntroFile(root, (text) => (text === null ? null : transform(text)))
}

async function changeIntroFile(
  root: string,
  change: (text: string | null) => string | null | Promise<string | null>,
): Promise<void> {
  await changeOrCreatePage(root, TOPIC_INTRO_REL, change)
}

/** Only a link with a "#" can be read in two ways; without one the folder need not be listed. */
async function pageTitlesFor(root: string, text: string | null): Promise<string[]> {
  return /\[\[.*#/.test(text ?? '') ? treeFileTitles(await listTree(root)) : []
}
