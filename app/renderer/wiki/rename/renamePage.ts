// Gives a page a new name and makes the references to it follow. The new file comes first and the old one goes last,
// so that a rename which is cut off leaves both, and no link that leads nowhere. The next start finishes it
// (`finishRename.ts`).

import { forEachAtOnce } from '@quillmere/core/forEachAtOnce.ts'
import { DIGEST_DIR } from '@quillmere/core/tools/briefing/digest.ts'
import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { OUTPUTS_DIR, TOPIC_INTRO_REL } from '@quillmere/core/wiki/folders.ts'
import { splitPage } from '@quillmere/core/wiki/headerLines.ts'
import { isReservedPageName, NAME_BYTES_MAX, pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import { normalizeLeadingTitle } from '@quillmere/core/wikiMarkup.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { inPageQueue } from '../changePage.ts'
import { joinPageText } from '../format/frontmatter.ts'
import { buildTitleIndex } from '../links.ts'
import { cleanPageTitle, treeFileTitles } from '../pages/pageNames.ts'
import { noteRewrite, rewritePage, type Transform } from '../pages/pageRewrites.ts'
import { holdPageWrites, isPageOpen, releasePageWrites, saveEveryOpenPage, saveOpenPages } from '../pageWriteHolds.ts'
import { titleOfRel } from '../paths.ts'
import { freshWikiIndex, refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { markUserRewrite, readReviewState } from '../review/pageState.ts'
import { moveStoredTabsKey, renameStoredTabs } from '../tabs/storedTabs.ts'
import { TODO_FILE_REL } from '../todos/todoFile.ts'
import { useTodoStore } from '../todos/useTodoStore.ts'
import { topicNameTaken, topicTitleObjection } from '../topics/topicFiles.ts'
import { rewriteTopicIntro } from '../topics/topicIntro.ts'
import { isUntitledOutputTitle, nextOutputRel } from '../topics/topicOutputs.ts'
import { pagesNamingTopic, pageTopicRels } from '../topics/topicRelations.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { pageTypeOfRel, type WikiIndex, type WikiPageEntry, type WikiPageType } from '../wikiIndex.ts'
import { bulkReader, createFile, deleteFile, listTree, readFile, readFileIfPresent } from '../wikiService.ts'
import { type BegunRename, noteBegunRename, readBegunRename } from './begunRename.ts'
import { folderOf } from './linkTargets.ts'
import { handOnPlace, withMapsPaused } from './placeOnMap.ts'
import { renameInTurn } from './renameTurns.ts'
import { rewriteTopicLinksInText } from './rewriteLinks.ts'

/**
 * Many pages are rewritten at once: a rewrite waits mostly for the disk, and an ending gives a rename only three
 * seconds.
 */
const REWRITES_AT_ONCE = 16
/** The most characters that the notice spends on the names of the pages that a rename could not reach. */
const NAMED_PAGES_LENGTH = 120

export type NewNameVerdict =
  | { kind: 'same' | 'case' }
  | { kind: 'invalid'; message: string }
  | { kind: 'taken'; title: string }
  | { kind: 'rename'; title: string; rel: string }

export function caseOnlyRenameMessage(): string {
  return i18n.t('topics:errors.caseOnly')
}

/** Returns what would come of giving a summary, concept or entity the name that the user typed. */
export function validateKnowledgeName(page: {
  index: WikiIndex
  tree: readonly WikiTreeEntry[]
  rel: string
  input: string
}): NewNameVerdict {
  const { index, tree, rel, input } = page
  const current = titleOfRel(rel)
  const untitled = () => {
    const others = [...index.byRel.keys(), ...tree.map(({ relPath }) => relPath)].filter((other) => other !== rel)
    return isUntitledOutputTitle(current) ? current : titleOfRel(nextOutputRel(others))
  }
  // A name from outside may be one that the cleaning would change: leaving its field must not rename the page.
  const title = input.trim() === current ? current : cleanPageTitle(input, NAME_BYTES_MAX) || untitled()
  if (title === current) return { kind: 'same' }
  if (pageNameKey(title) === pageNameKey(current)) return { kind: 'case' }
  if (isReservedPageName(title)) return { kind: 'invalid', message: i18n.t('topics:knowledgeName.reserved') }

  const summaries = tree.filter(({ relPath }) => relPath.startsWith(`${OUTPUTS_DIR}/`))
  const titles = [...[...index.byRel.values()].map((entry) => entry.title), ...treeFileTitles(summaries, [rel])]
  const taken = titles.find((other) => pageNameKey(other) === pageNameKey(title))
  return taken === undefined ? { kind: 'rename', title, rel: renamedRel(rel, title) } : { kind: 'taken', title: taken }
}

/**
 * Renames a topic and returns its new path. Open views, routes and tabs follow by themselves (`noteRelMoves`), and the
 * index is fresh afterwards; pins and the library's record of the topic are the caller's. `onSkipped` hears of each
 * file whose links could not be rewritten, in place of the user.
 */
export async function renameTopic(
  root: string,
  rel: string,
  newTitle: string,
  onSkipped?: (rel: string) => void,
): Promise<string> {
  const title = newTitle.trim()
  const objection = topicTitleObjection(title)
  if (objection !== null) throw new Error(objection)
  return renamePage(root, rel, title, {
    logPrefix: '[renameTopic]',
    onSkipped,
    check(index) {
      const takenBy = topicNameTaken(index, title, rel)
      if (takenBy !== null) throw new Error(takenBy)
    },
    rewriteOthers: (rewrite, skip) => rewriteTopicIntro(root, rewrite).catch(skip(TOPIC_INTRO_REL)),
  })
}

/**
 * Does what `renameTopic` does, for a summary, concept or entity. The caller has checked `title` with
 * `validateKnowledgeName`.
 */
export function renameOutput(root: string, rel: string, title: string): Promise<string> {
  return renamePage(root, rel, title, {
    logPrefix: '[renameOutput]',
    check(index, newRel) {
      if (newRel.toLowerCase() === rel.toLowerCase()) throw new Error(caseOnlyRenameMessage())
      if (index.byRel.has(newRel)) throw new Error(i18n.t('topics:errors.pageNameTaken', { title }))
    },
  })
}

type Skip = (rel: string) => (error: unknown) => void

interface RenameSteps {
  logPrefix: string
  /** Checks the new name. Throws before anything is written. */
  check(index: WikiIndex, newRel: string): void
  /** Rewrites the files that name only topics. */
  rewriteOthers?(rewrite: Transform, skip: Skip): Promise<void>
  onSkipped?: ((rel: string) => void) | undefined
}

async function renamePage(root: string, rel: string, title: string, steps: RenameSteps): Promise<string> {
  const newRel = renamedRel(rel, title)
  if (newRel === rel) return rel
  await renameInTurn(async () => {
    if (!(await saveOpenPages(root, [rel]))) throw new Error(i18n.t('editor:common.saveFailed'))
    try {
      await holdPageWrites(root, rel)
      await withMapsPaused(() => movePage(root, rel, newRel, steps))
    } finally {
      releasePageWrites(root, rel)
      await noteBegunRename(null)
    }
  })
  return newRel
}

async function movePage(root: string, rel: string, newRel: string, steps: RenameSteps): Promise<void> {
  await saveEveryOpenPage()
  const index = await freshWikiIndex(root)
  const names = buildTitleIndex(index)
  const rewriteFor = (type: WikiPageType) => (text: string) => rewriteTopicLinksInText(text, names, type, rel, newRel)
  const skippedRels: string[] = []
  const skip: Skip = (skippedRel) => (error) => {
    console.warn(`${steps.logPrefix} failed to rewrite links, skipped:`, skippedRel, error)
    skippedRels.push(skippedRel)
  }

  const rewriteOwnLinks = rewriteFor(pageTypeOfRel(rel) ?? 'output')
  const transform = (text: string) => rewriteOwnLinks(withoutTitleHeading(text, titleOfRel(rel)))
  const before = await readFile(root, rel)
  const after = transform(before)
  // A disk that ignores capitals reads the old file under the new name too, and the deletion below would take it.
  const isResumed = index.byRel.has(newRel) && (await wasCutOff({ root, rel, newRel }, after))
  if (!isResumed) steps.check(index, newRel)
  await noteBegunRename({ root, rel, newRel })
  if (isPageOpen(root, rel)) noteRewrite(root, newRel, { before, after, transform })
  await inPageQueue(root, newRel, async () => {
    if (!isResumed) await createFile(root, newRel, after)
    else if ((await readReviewState(root, newRel))?.editedByUser) return
    // The next scan mends a failure to record, here and below.
    await markUserRewrite(root, newRel, { before, after }, { transform, movedFrom: rel }).catch(() => {})
  })
  try {
    await forEachAtOnce(pagesReferringTo(index, rel), REWRITES_AT_ONCE, (page) =>
      rewriteReferringPage(root, page.rel, rewriteFor(page.type)).catch(skip(page.rel)),
    )
    await useTodoStore.getState().rewriteText(root, rewriteFor('question')).catch(skip(TODO_FILE_REL))
    await rewriteBriefings(root, rewriteFor('question'), skip).catch(skip(DIGEST_DIR))
    await steps.rewriteOthers?.(rewriteFor('question'), skip)
    // The commit of the deletion carries the rewrites. A page that another program wrote meanwhile stays, and the
    // caller is told.
    await deleteFile(root, rel, { base: before, renamedTo: newRel })
    await handOnPlace(root, rel, newRel).catch((error) =>
      console.warn(`${steps.logPrefix} failed to keep the place on the map:`, rel, error),
    )
  } finally {
    await refreshWikiTreeAndIndex()
    if (steps.onSkipped) skippedRels.forEach(steps.onSkipped)
    else if (skippedRels.length > 0) warnOfOldLinks(titleOfRel(rel), skippedRels)
  }
  // The page keeps the tabs beside it, and its own tab beside other pages.
  moveStoredTabsKey(rel, newRel)
  renameStoredTabs(rel, newRel)
  useWikiStore.getState().noteRelMoves(root, [{ from: rel, to: newRel }])
}

/** Removes the heading that repeats the title. It was hidden, and would stand above the text under the new title. */
function withoutTitleHeading(text: string, title: string): string {
  const { head, body: fullBody } = splitPage(text)
  const { body, change } = normalizeLeadingTitle(fullBody, title)
  return change === 'removed' ? joinPageText(head, body) + body.slice(body.trimEnd().length) : text
}

/** Returns whether a kill cut off this very rename after the new file was made, and neither page has changed since. */
async function wasCutOff({ root, rel, newRel }: BegunRename, newText: string): Promise<boolean> {
  const begun = await readBegunRename()
  if (begun?.root !== root || begun.rel !== rel || begun.newRel !== newRel) return false
  return (await readFileIfPresent(root, newRel)) === newText
}

/** Returns the pages that link to this one, and those that name it as their topic. */
export function pagesReferringTo(index: WikiIndex, rel: string): WikiPageEntry[] {
  const linking = new Set(index.backlinks.get(rel))
  const naming = new Set(pagesNamingTopic(index, titleOfRel(rel)))
  // `pageTopicRels` also finds a `topic` that is written as a path.
  const refers = (page: WikiPageEntry) =>
    linking.has(page.rel) || naming.has(page) || pageTopicRels(page, index).includes(rel)
  return [...index.byRel.values()].filter((page) => page.rel !== rel && refers(page))
}

async function rewriteReferringPage(root: string, rel: string, transform: (text: string) => string): Promise<void> {
  await rewritePage(root, rel, transform, (texts) => markUserRewrite(root, rel, texts, { transform }).catch(() => {}))
}

/** Rewrites the briefings, which are not in the index, but link the topics and pages that they are about. */
async function rewriteBriefings(root: string, rewrite: Transform, skip: Skip): Promise<void> {
  const files = (await listTree(root)).filter(({ isDir, relPath }) => !isDir && relPath.startsWith(`${DIGEST_DIR}/`))
  const read = bulkReader(root)
  await forEachAtOnce(files, REWRITES_AT_ONCE, async ({ relPath }) => {
    const text = await read(relPath).catch(skip(relPath))
    if (text !== undefined && rewrite(text) !== text)
      await rewriteReferringPage(root, relPath, rewrite).catch(skip(relPath))
  })
}

/**
 * Names the pages that keep the old links. The notice stays until the user has read it: these pages have to be mended
 * by hand.
 */
function warnOfOldLinks(title: string, rels: readonly string[]): void {
  const titles = rels.map(titleOfRel).join(i18n.t('topics:listSeparator'))
  toast.warning(i18n.t('topics:errors.linksNotRewritten', { title, count: rels.length }), {
    description: shortened(titles, NAMED_PAGES_LENGTH),
    duration: Infinity,
    cancel: { label: i18n.t('topics:errors.gotIt'), onClick() {} },
  })
}

function renamedRel(rel: string, title: string): string {
  return `${folderOf(rel)}${title}.md`
}
