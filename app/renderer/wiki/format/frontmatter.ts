// Reads and edits the header of a page, be it markdown or a native topic document. An edit changes one key and keeps
// every other byte: comments, the order of keys, line ends, a byte-order mark.
//
// Nothing here needs the editor library. The body of a native document does: see parsePage.ts.

import {
  endOfKey,
  indentationOf,
  isBlankLine,
  isListItemLine,
  joinLines,
  type Line,
  lineAt,
  parseKeyLine,
  splitMarkdownPage,
  splitPage,
} from '@quillmere/core/wiki/headerLines.ts'
import { type LegacyRelations, legacyRelationsOf } from '@quillmere/core/wiki/legacyRelations.ts'
import { parseYamlSubset, yamlListValue } from '@quillmere/core/wiki/yamlSubset.ts'
import type { TopicStatus } from '../wikiIndex.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from './nativeTopicDoc.ts'
import { distinctIds, type PageMeta, toWikiMeta } from './pageMeta.ts'

export interface SplitPage {
  /** The lines between the fences, without their line ends; null without a closed header. */
  block: string[] | null
  body: string
  warnings: string[]
}

export interface ParsedPage {
  meta: PageMeta
  body: string
  warnings: string[]
}

/** Does what `splitFrontmatter` does, for a text that is known to be markdown. */
export function splitMarkdownFrontmatter(markdown: string): SplitPage {
  const { header, isUnclosed, body } = splitMarkdownPage(markdown)
  const warnings = isUnclosed ? ['frontmatter 围栏未闭合，整篇按正文处理'] : []
  return { block: header && contentsOf(header.lines), body, warnings }
}

/** Does what `parsePage` does, for a text that is known to be markdown. */
export function parseMarkdownPage(markdown: string): ParsedPage {
  const split = splitMarkdownFrontmatter(markdown)
  const parsed = parseYamlSubset(split.block ?? [])
  const { meta, warnings } = toWikiMeta(parsed.data)
  return { meta, body: split.body, warnings: [...split.warnings, ...parsed.warnings, ...warnings] }
}

/**
 * Returns all that stands before the body, a byte-order mark included. Throws for a damaged native document, as all
 * functions below do.
 */
export function pageHead(text: string): string {
  return parseNativeTopicDoc(text)?.head ?? splitPage(text).head
}

/** Returns the markdown page that reads back as this head and this body, without white space at its end. */
export function joinPageText(head: string, body: string): string {
  const words = body.trimEnd()
  // A header may end the file without a line break.
  const joined = /(---|\.\.\.)[ \t]*$/.test(head) && words ? `${head}\n${words}` : head + words
  // A body that begins with a rule and has another further down would be read as a header, and vanish from the editor.
  const wouldBeHeader = words.startsWith('---') && head.trim() === '' && pageHead(joined) !== head
  return wouldBeHeader ? `${head}\n${words}` : joined
}

export function readPageMeta(text: string): PageMeta {
  return parseMarkdownPage(pageHead(text)).meta
}

/** Returns null when the header has no `relations` key. */
export function legacyRelations(text: string): LegacyRelations | null {
  return legacyRelationsOf(parseYamlSubset(splitMarkdownFrontmatter(pageHead(text)).block ?? []).data)
}

export function setQuestionStatus(text: string, status: TopicStatus): string {
  const content = `status: ${status}`
  return editHeader(text, {
    create: () => [{ content, end: '\n' }],
    change(lines, end) {
      const at = positionOfKey(lines, 'status')
      return at < 0 ? [{ content, end }, ...lines] : lines.with(at, { content, end: lines[at]?.end ?? end })
    },
  })
}

export function setQuestionBookIds(text: string, ids: readonly string[]): string {
  const items = distinctIds(ids).map((id) => `  - ${id}`)
  const contents = items.length > 0 ? ['book_ids:', ...items] : ['book_ids: []']
  const create = (end: Line['end']) => contents.map((content) => ({ content, end }))
  return editHeader(text, {
    create,
    change(lines, end) {
      const first = Math.max(0, positionOfKey(lines, 'book_ids'))
      const others = withoutBookIds(lines)
      return [...others.slice(0, first), ...create(end), ...others.slice(first)]
    },
  })
}

/** Sets the page's topic, and removes the retired `relations.parent`, which the topic replaces. */
export function setPageTopic(text: string, topic: string): string {
  const content = `topic: ${yamlListValue(topic.trim())}`
  return editHeader(text, {
    create: (end) => [{ content, end }],
    change(allLines, end) {
      const lines = withoutLegacyParent(allLines)
      const at = positionOfKey(lines, 'topic')
      if (at < 0) return [...lines, { content, end }]
      return lines.toSpliced(at, endOfKey(contentsOf(lines), at) - at, { content, end: lines[at]?.end ?? end })
    },
  })
}

/** Sets a value of one line. A new key goes to the header's end. */
export function setFrontmatterKey(text: string, key: string, value: string): string {
  const content = `${key}: ${value}`
  return editHeader(text, {
    create: (end) => [{ content, end }],
    change(lines, end) {
      const at = positionOfKey(lines, key)
      return at < 0 ? [...lines, { content, end }] : lines.with(at, { content, end: lines[at]?.end ?? end })
    },
  })
}

export function dropFrontmatterKey(text: string, key: string): string {
  return editHeader(text, { change: (lines) => withoutKey(lines, key) })
}

/** An edit of the header. Both functions get the line end of the page's first line. */
interface HeaderEdit {
  /**
   * Returns the lines of a new header for a page without a closed one. Without this function such a page stays as it
   * is.
   */
  create?(end: Line['end']): Line[]
  change(lines: Line[], end: Line['end']): Line[]
}

function editHeader(text: string, edit: HeaderEdit): string {
  const native = parseNativeTopicDoc(text)
  if (!native) return editMarkdownHeader(text, edit)
  const head = editMarkdownHeader(native.head, edit)
  return head === native.head ? text : serializeNativeTopicDoc({ ...native, head })
}

function editMarkdownHeader(markdown: string, { create, change }: HeaderEdit): string {
  const { mark, header, body } = splitMarkdownPage(markdown)
  if (header)
    return mark + joinLines([header.opening, ...change(header.lines, header.opening.end), header.closing]) + body
  if (!create) return markdown
  const lines = create(lineAt(body, 0).end || '\n')
  const end = lines[0]?.end
  return `${mark}---${end}${joinLines(lines)}---${end}${end}${body}`
}

function withoutKey(lines: Line[], key: string): Line[] {
  const at = positionOfKey(lines, key)
  return at < 0 ? lines : lines.toSpliced(at, endOfKey(contentsOf(lines), at) - at)
}

/** Removes the key `book_ids` with its values. Blank lines that set the next key apart stay. */
function withoutBookIds(lines: Line[]): Line[] {
  const at = positionOfKey(lines, 'book_ids')
  if (at < 0) return lines
  const contents = contentsOf(lines)
  let end = endOfKey(contents, at)
  if (end < lines.length) while (isBlankLine(contents[end - 1] ?? '')) end--
  return withoutBookIds(lines.toSpliced(at, end - at))
}

/** Removes the topic from the retired `relations` key, and the whole key when it holds nothing else. */
function withoutLegacyParent(lines: Line[]): Line[] {
  const contents = contentsOf(lines)
  const { relations } = parseYamlSubset(contents).data
  if (relations === undefined) return lines
  // Entries of a kind that we do not know count too: they are the user's words.
  const holdsMore = Object.entries(relations).some(([key, names]) => key !== 'parent' && names.length > 0)
  if (!holdsMore) return withoutKey(lines, 'relations')

  const start = positionOfKey(lines, 'relations')
  const inside = contents.slice(start, endOfKey(contents, start))
  const parentAt = inside.findIndex((line) => parseKeyLine(line)?.key === 'parent')
  if (parentAt < 0) return lines
  const depth = indentationOf(inside[parentAt] ?? '')
  const belongs = (line: string) => !isBlankLine(line) && (isListItemLine(line) || indentationOf(line) > depth)
  let count = 1
  while (belongs(inside[parentAt + count] ?? '')) count++
  return lines.toSpliced(start + parentAt, count)
}

function positionOfKey(lines: readonly Line[], key: string): number {
  return lines.findIndex(({ content }) => {
    const keyLine = parseKeyLine(content)
    return keyLine?.key === key && !keyLine.isNested
  })
}

function contentsOf(lines: readonly Line[]): string[] {
  return lines.map(({ content }) => content)
}
