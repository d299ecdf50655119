// The action `map`: returns the relations around one item, as a list of nodes and one sentence for each relation.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { asString, countArg, formatArg, type ToolArgs, type ToolResult } from '../args.ts'
import { truncateList } from '../lists.ts'
import type { ToolMapEdge, ToolMapNode, ToolRelationMap } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { DEFAULT_HOPS, MAX_HOPS, NEIGHBOR_LIMIT } from './limits.ts'
import { pathOfNode, pickCenter, type RelationKind } from './mapCenter.ts'
import { canonicalKind, isKind, KINDS, type Kind, kindLabel, nodeKind } from './vocabulary.ts'

/** The kinds of relations, in the order of the answer. */
const RELATION_KINDS: ReadonlyArray<{
  /**
   * Matched against the kind of the relations in the map. `relationsAmong` goes through this
   * table, so a kind without a row here would not show up in the answer.
   */
  kind: RelationKind
  label: BothLanguages
  /**
   * `from` and `to` are the titles of the relation's source and target, in that order. The wording
   * depends on the direction: for `includes` the topic is the source, for `book` the excerpt is.
   */
  sentence(from: string, to: string): BothLanguages
}> = [
  {
    kind: 'includes',
    label: { zh: '主题收录', en: 'Filed in topic' },
    sentence: (from, to) => ({ zh: `「${from}」主题收录了「${to}」`, en: `Topic "${from}" includes "${to}"` }),
  },
  {
    kind: 'link',
    label: { zh: '正文链接', en: 'Body link' },
    sentence: (from, to) => ({ zh: `「${from}」在正文中链接「${to}」`, en: `"${from}" links to "${to}" in its body` }),
  },
  {
    kind: 'book',
    label: { zh: '摘录挂原文', en: 'Excerpt of source' },
    sentence: (from, to) => ({
      zh: `「${from}」摘自原文「${to}」`,
      en: `"${from}" is an excerpt of the source "${to}"`,
    }),
  },
]

const APP_OFF_MAP = {
  zh: '关系地图需要 Quillmere app 在运行（页面之间的关系存在 wiki 文件里，读它要走 app 内的 wiki 服务）。请用户打开 Quillmere 后重试；资料库那一侧的信息用 browse_topics 照常查得到。',
  en: "The relation map needs the Quillmere app to be running (relations between pages live in wiki files and are read through the app's wiki service). Ask the user to open Quillmere and try again; library information is still available through browse_topics.",
}

const TOO_MANY_HOPS = {
  zh: 'hops 最多 2（一跳是直接相关，两跳是相关的相关）：再往外在小库里等于整库、在大库里会撑爆上下文。改传 hops=2。',
  en: 'hops is at most 2 (one hop = directly related, two hops = related to something related): beyond that a small wiki becomes the whole wiki and a large one overflows the context. Pass hops=2.',
}

const NARROW_HINT = { zh: '减 hops 缩小范围', en: 'lower hops to narrow the scope' }
/** The note for the smallest scope. */
const BEST_CONNECTED = { zh: '列出的是关联最多的', en: 'those listed are the best connected' }

const SOURCE_GONE = {
  zh: '这份原文已不在书库里，关系仍保留',
  en: 'This source is no longer in the library; its relations are kept',
}

const MAP_NOTE = {
  zh: '这是子图本身，工具不做归纳——要「梳理关联」就照这些关系自己整理成文。页面正文用 browse_topics 的 read 读，页面之间的关系就是正文链接，改它用 edit_page 改正文。',
  en: 'This is the raw subgraph; the tool does not summarize it. To map out the connections, write them up yourself from these relations. Read page bodies with browse_topics read; relations between pages are body links, changed by editing the body with edit_page.',
}

/**
 * Arguments are checked first, so a wrong `hops` or `kind` is reported as such even when the
 * application is off, and before the map is loaded.
 */
export async function topicMap(ref: string, args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // Passing infinity leaves the upper bound to the next line, which answers a number that is too
  // large with an explanation of the limit.
  const hops = countArg(args.hops, DEFAULT_HOPS, Number.POSITIVE_INFINITY)
  if (hops > MAX_HOPS) throw toolError(lang, TOO_MANY_HOPS)
  const kind = centerKindArg(args.kind, lang)
  if (!deps.getRelationMap) throw toolError(lang, APP_OFF_MAP)
  const graph = await deps.getRelationMap()
  const center = await pickCenter(ref, kind, graph, deps, lang)

  const distances = walk(graph, center, hops)
  // Counted over the whole map, not just the part within reach, so a node's rank does not depend
  // on `hops`.
  const degree = degrees(graph)
  // `filter` makes a new array, so sorting in place leaves the order of `graph.nodes` alone.
  // Distance plays no part in the order: a node two hops away with 12 relations comes before a
  // direct neighbour with 3.
  const reached = graph.nodes
    .filter(({ id }) => id !== center.id && distances.has(id))
    .sort((a, b) => (degree.get(b.id) ?? 0) - (degree.get(a.id) ?? 0))
  // With one hop there is nothing left to lower, so the hint then says which nodes were kept
  // instead of advising a smaller scope.
  const hint = pick(lang, hops > 1 ? NARROW_HINT : BEST_CONNECTED)
  // The centre goes first so that the cut does not remove it; it takes up one of the
  // `NEIGHBOR_LIMIT` places.
  const { items: kept, total, note } = truncateList([center, ...reached], NEIGHBOR_LIMIT, hint, lang)
  const isDetailed = formatArg(args) === 'detailed'
  // `nodes` and `edges` both come from `kept`, so no sentence is based on an edge to a node that
  // was cut. In `nodes` the centre has `hops` 0.
  return {
    center: nodeView(center, isDetailed, lang),
    hops,
    node_count: total,
    nodes: kept.map((node) => ({ ...nodeView(node, isDetailed, lang), hops: distances.get(node.id) })),
    edges: relationsAmong(kept, graph.edges, lang),
    truncated: note,
    note: pick(lang, MAP_NOTE),
  }
}

/**
 * An empty kind is valid and means that the centre may be of any kind. The value is brought to its
 * canonical form before the check, so the error message quotes that form, not necessarily what was
 * passed.
 */
function centerKindArg(value: unknown, lang: UiLanguage): Kind | '' {
  const kind = canonicalKind(asString(value).trim())
  if (kind === '' || isKind(kind)) return kind
  const options = KINDS.map((known) => kindLabel(known, lang)).join(' / ')
  throw toolError(lang, {
    zh: `kind「${kind}」认不出来。可选：${options}。`,
    en: `Unrecognized kind "${kind}". Options: ${options}.`,
  })
}

/** Returns the distance from the centre of each node within `hops`, whatever the direction of the relations. */
function walk({ edges }: ToolRelationMap, center: ToolMapNode, hops: number): Map<string, number> {
  // The centre has to be in the map at 0 before the first pass, which looks for nodes at distance
  // 0.
  const distances = new Map([[center.id, 0]])
  for (let step = 1; step <= hops; step++) {
    for (const { source, target } of edges) {
      // Comparing with exactly `step - 1` keeps a node found in this pass from being extended in
      // the same pass, whatever the order of the edges. With the edges A–B, B–C, C–D, centre A and
      // 2 hops, the first pass sets B to 1, the second sets C to 2, and D stays out. The check
      // with `has` keeps the shortest distance.
      if (distances.get(source) === step - 1 && !distances.has(target)) distances.set(target, step)
      if (distances.get(target) === step - 1 && !distances.has(source)) distances.set(source, step)
    }
  }
  return distances
}

/** Returns the number of neighbours that each node has in the whole map. */
function degrees({ edges }: ToolRelationMap): Map<string, number> {
  const counts = new Map<string, number>()
  // Both ends of an edge count: A–B and A–C give A 2, B 1 and C 1. A node without edges gets no
  // entry, which is why the sort in `topicMap` falls back to 0.
  for (const { source, target } of edges) for (const id of [source, target]) counts.set(id, (counts.get(id) ?? 0) + 1)
  return counts
}

function relationsAmong(nodes: readonly ToolMapNode[], edges: readonly ToolMapEdge[], lang: UiLanguage): ToolResult[] {
  const titles = new Map(nodes.map(({ id, title }) => [id, title]))
  const titleOf = (id: string) => titles.get(id) ?? id
  // An edge can carry several relations, so they are flattened into one list. Both ends must be
  // among the nodes shown; otherwise a sentence would mention an item that the answer does not
  // list.
  const among = edges.flatMap((edge) => (titles.has(edge.source) && titles.has(edge.target) ? edge.relations : []))
  // The groups follow the order of `RELATION_KINDS`. Returning an empty array from `flatMap` drops
  // a kind without relations, so no group has a count of 0.
  return RELATION_KINDS.flatMap(({ kind, label, sentence }) => {
    const relations = among
      .filter((relation) => relation.kind === kind)
      .map(({ source, target }) => pick(lang, sentence(titleOf(source), titleOf(target))))
    return relations.length > 0 ? { kind: pick(lang, label), count: relations.length, relations } : []
  })
}

/**
 * The path and the remark about a source that is gone appear in detailed answers only. In the
 * other cases the last spread gets `false`, which adds no fields.
 */
function nodeView(node: ToolMapNode, isDetailed: boolean, lang: UiLanguage): ToolResult {
  return {
    title: node.title,
    type: kindLabel(nodeKind(node), lang),
    book_id: node.bookId ? bookShortId(node.bookId) : undefined,
    path: isDetailed ? pathOfNode(node) : undefined,
    ...(isDetailed && !node.available && { available: false, note: pick(lang, SOURCE_GONE) }),
  }
}
