// The wiki's pages, for the tools. A page may be open, with words in it that are not saved yet.

import type { NewWikiPage, WikiPageInfo } from '@quillmere/core/tools/records.ts'
import type { WikiPageDeps } from '@quillmere/core/tools/toolDeps.ts'
import { isKnowledgeType } from '@quillmere/core/wiki/pageTypes.ts'
import { listBookTitles } from '../../library/libraryService.ts'
import { createLegacySourcePage } from '../../wiki/pages/bookPages.ts'
import { createKnowledgePage } from '../../wiki/pages/knowledgePages.ts'
import { treeFileTitles } from '../../wiki/pages/pageNames.ts'
import { deletePageForTool } from '../../wiki/pages/toolWrites.ts'
import { unreadTypedCode } from '../../wiki/pages/typedCode.ts'
import { notePageRead } from '../../wiki/pages/typedWords.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { bookNodeId, buildRelationMap, citedBookIds, type MapBooks } from '../../wiki/relationMap.ts'
import { createTopicOutput } from '../../wiki/topics/topicOutputs.ts'
import { pageTopicRels, topicMaterialBookIds } from '../../wiki/topics/topicRelations.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { readFile } from '../../wiki/wikiService.ts'
import { changeAndReindexPage, loadWikiIndex, requireWikiRoot } from './wikiAccess.ts'

export const pageDeps: WikiPageDeps = {
  async listWikiPages(anew) {
    // `true` becomes an age of 0, which asks for the folder as it is now. `undefined` stays
    // `undefined`, so the default of 2000 ms applies.
    const [index, books] = await Promise.all([loadWikiIndex(anew && 0), listBookTitles()])
    return [...index.byRel.values()].map((page) => pageInfo(page, index, books))
  },

  async readWikiPage(rel) {
    const root = await requireWikiRoot()
    // Without this step the tool would read the file as it was before the words still waiting in
    // an open page.
    await saveOpenPages(root, [rel])
    return readFile(root, rel)
  },

  async getRelationMap() {
    const [index, books] = await Promise.all([loadWikiIndex(), listBookTitles()])
    const { nodes, edges } = buildRelationMap(index, books)
    // Only books that have a node in the map count as related. The others are added below as nodes
    // without an edge, so that the result still names each book of the library.
    const related = new Set(nodes.map(({ bookId }) => bookId))
    const unrelated = books
      .filter(({ id }) => !related.has(id))
      .map(({ id, title }) => ({ id: bookNodeId(id), type: 'book' as const, title, bookId: id, available: true }))
    return {
      nodes: [
        ...nodes.map(({ id, type, title, bookId, available }) => ({
          id,
          type,
          title,
          ...(bookId && { bookId }),
          available,
        })),
        ...unrelated,
      ],
      edges: edges.map(({ source, target, relations }) => ({ source, target, relations })),
    }
  },

  async createWikiPage(page) {
    // The title comes from the path that was really used, because the requested name may be taken:
    // a second output "Notes" becomes "Notes 2". The refresh comes before the return, so that the
    // next call finds the page in the index.
    const rel = await createPageFile(await requireWikiRoot(), page)
    notePageRead(rel)
    await refreshWikiTreeAndIndex()
    return { rel, title: titleOfRel(rel) }
  },

  // Replaces the page only if it still reads exactly as `base`, and returns whether it did. If it
  // differs, the callback gives the current text back, so the page keeps its words and the caller
  // gets `false`.
  async writeWikiPage(rel, text, base, removed) {
    // Words that were typed since the read are not saved first: a quick typist would overtake every attempt.
    let holdsBase = false
    // The callback can run again when the file changes just before the write. `holdsBase` is
    // therefore set at each run, and the last run decides the result.
    await changeAndReindexPage(rel, removed, (current) => {
      holdsBase = current === base
      return holdsBase ? text : current
    })
    return holdsBase
  },

  async deleteWikiPage(rel) {
    const root = await requireWikiRoot()
    // The index is taken before the deletion, since the linking pages are looked up by the deleted
    // page's path. A linking page without an entry is named after its file.
    const { backlinks, byRel } = await loadWikiIndex()
    await deletePageForTool(root, rel)
    await refreshWikiTreeAndIndex()
    return { affected: (backlinks.get(rel) ?? []).map((linking) => byRel.get(linking)?.title ?? titleOfRel(linking)) }
  },

  unreadTypedCode,
  notePageRead,
}

/**
 * Gives each type of page its own fields. A question gets its status and its material, an excerpt
 * only the common fields, and the others the names of their topics. A topic without a page in the
 * index is left out of those names.
 */
function pageInfo(page: WikiPageEntry, index: WikiIndex, books: MapBooks): WikiPageInfo {
  const { rel, type, title, status, bookId, bookIds, linkTargets, mtimeMs: updatedAt } = page
  const info = { rel, type, title, bookId, bookIds, linkTargets, updatedAt }
  if (type === 'question') return { ...info, status, materialBookIds: topicMaterialBookIds(page, books) }
  if (type === 'excerpt') return info
  const topicNames = pageTopicRels(page, index).flatMap((topicRel) => index.byRel.get(topicRel)?.title ?? [])
  // An output keeps the books it lists. For the rest the cited books are collected, each once: a
  // page that links twice to `ponds` gives `['ponds']`.
  return { ...info, topicNames, bookIds: type === 'output' ? bookIds : [...new Set(citedBookIds(page))] }
}

async function createPageFile(root: string, page: NewWikiPage): Promise<string> {
  const { kind, title, topic = '', bookId = '', bookIds } = page
  // A body of white space stays empty and does not become a lone line break; "\nText\n\n" becomes
  // "Text\n".
  const content = { body: page.body.trim() && `${page.body.trim()}\n`, attribution: 'none' as const }
  if (isKnowledgeType(kind))
    return createKnowledgePage(root, { kind, name: title, topicTitle: topic, bookIds, ...content })

  const pages = [...(await loadWikiIndex()).byRel.values()]
  const { tree } = useWikiStore.getState()
  if (kind === 'output') {
    // A path is taken if either the index or the folder tree has it, as the two may differ.
    const takenRels = [...pages.map(({ rel }) => rel), ...tree.map(({ relPath }) => relPath)]
    return createTopicOutput(root, topic, takenRels, { name: title || undefined, ...content })
  }
  // An unknown book gives an empty title here and no error.
  const bookTitle = (await listBookTitles()).find(({ id }) => id === bookId)?.title ?? ''
  const takenTitles = [...pages.map((other) => other.title), ...treeFileTitles(tree)]
  return createLegacySourcePage(root, { bookId, bookTitle, takenTitles, ...content })
}
