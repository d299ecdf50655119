// Finds the node at the centre of a `map` call, and describes nodes of the same name by their relations.

import type { UiLanguage } from '../../language.ts'
import { ownedByTopic } from '../../wiki/pageTypes.ts'
import { bookOwnerText, topicOwnerText } from '../pageFacts.ts'
import { type PickFacts, pickNamed } from '../pickNamed.ts'
import type { ToolMapEdge, ToolMapNode, ToolRelationMap } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { bookById } from './bookById.ts'
import { foldedPage } from './readItem.ts'
import { storedPlainText } from './sourceText.ts'
import { IMPORTED, type Kind, kindLabel, nodeKind, PATH, SHORT_ID } from './vocabulary.ts'

/**
 * Resolves the name in a `map` call to one node of the relation graph. A book's id is tried first,
 * then `pickNamed` compares names among all nodes. To tell equal names apart, it gets facts from
 * two places: owners and neighbours mostly come from the graph's edges, dates and text from the
 * stored books and pages. A text that cannot be read does not stop the choice; the node is then
 * described without it.
 */
export type RelationKind = ToolMapEdge['relations'][number]['kind']

/** This much of a book is enough to find its first sentence. */
const OPENING_CHARS = 10_000

export async function pickCenter(
  ref: string,
  kind: Kind | '',
  graph: ToolRelationMap,
  deps: ToolDeps,
  lang: UiLanguage,
): Promise<ToolMapNode> {
  // Each entry carries its node along, so that a hit by book id leads straight back to the graph.
  // Nodes without a `bookId` are left out.
  const books = graph.nodes.flatMap((node) => (node.bookId ? { id: node.bookId, title: node.title, node } : []))
  const shortIdOf = ({ bookId }: ToolMapNode) => (bookId ? bookShortId(bookId) : undefined)
  return (
    bookById(ref, books, graph.nodes, lang, 'Short ID')?.node ??
    pickNamed(ref, graph.nodes, {
      use: 'read',
      noun: pick(lang, { zh: '页面或资料', en: 'page or source' }),
      param: 'title',
      lang,
      kind: kind ? { value: kindLabel(kind, lang), matches: (node) => nodeKind(node) === kind } : undefined,
      title: ({ title }) => title,
      typeLabel: (node) => kindLabel(nodeKind(node), lang),
      // A book is named by its short id and a page by its path. A node with neither falls back to
      // its raw id, so there is always a handle.
      handle: (node) => shortIdOf(node) ?? pathOfNode(node) ?? node.id,
      handleName: ({ bookId }) => pick(lang, bookId ? SHORT_ID : PATH),
      tag: shortIdOf,
      facts: (node) => centerFacts(node, graph, deps, lang),
    })
  )
}

/** Returns the path of a page's node; undefined for a source. */
export function pathOfNode({ id }: ToolMapNode): string | undefined {
  // For example, "page:a/b.md" gives "a/b.md", and an id without the prefix gives undefined. The
  // `s` flag lets the dot match line breaks as well.
  return /^page:(.*)$/s.exec(id)?.[1]
}

async function centerFacts(
  node: ToolMapNode,
  graph: ToolRelationMap,
  deps: ToolDeps,
  lang: UiLanguage,
): Promise<PickFacts> {
  if (node.type === 'book') {
    // The node itself has no date or text, so the book is looked up. If it is not in the list,
    // topics and related pages still come from the graph, with an empty body and no date.
    const book = (await deps.listBooks()).find(({ id }) => id === node.bookId)
    const topics = neighbourTitles(node, graph, 'includes', 'pages')
    const text = book ? await storedPlainText(book, deps).catch(() => '') : ''
    return {
      owner: topics.length > 0 ? topicOwnerText(topics, lang) : undefined,
      related: neighbourTitles(node, graph, 'book', 'pages'),
      updatedAt: book?.createdAt,
      timeVerb: pick(lang, IMPORTED),
      body: text.slice(0, OPENING_CHARS),
    }
  }
  const rel = pathOfNode(node) ?? node.id
  const page = (await deps.listWikiPages?.())?.find((known) => known.rel === rel)
  let owner: string | undefined
  // The owner depends on the type: a page owned by a topic takes its topic names from the page
  // list, a question has no owner, and other pages belong to the sources they have a `book`
  // relation with.
  if (ownedByTopic(node)) owner = topicOwnerText(page?.topicNames ?? [], lang)
  else if (node.type !== 'question') owner = bookOwnerText(neighbourTitles(node, graph, 'book', 'sources'), lang)
  return {
    owner,
    related: neighbourTitles(node, graph, 'link', 'pages'),
    updatedAt: page?.updatedAt,
    body: (await foldedPage(rel, { deps, lang }).catch(() => undefined))?.text,
  }
}

/** Returns each neighbour's title once, whatever the direction of the relation. */
function neighbourTitles(
  { id }: ToolMapNode,
  graph: ToolRelationMap,
  kind: RelationKind,
  wanted: 'pages' | 'sources',
): string[] {
  // The node may be at either end of an edge, so the opposite end is looked up. An id that is not
  // among the graph's nodes turns into an empty array and drops out.
  const nodes = new Map(graph.nodes.map((node) => [node.id, node]))
  const neighbours = graph.edges
    .filter(({ source, target }) => source === id || target === id)
    .filter(({ relations }) => relations.some((relation) => relation.kind === kind))
    .flatMap(({ source, target }) => nodes.get(source === id ? target : source) ?? [])
    .filter(({ type }) => (type === 'book') === (wanted === 'sources'))
  // Duplicates are removed by title, not by id, so two neighbours with the same title appear as
  // one.
  return [...new Set(neighbours.map(({ title }) => title))]
}
