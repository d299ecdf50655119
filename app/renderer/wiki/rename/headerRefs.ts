// Renames a page in the headers of other pages: in `topic`, and in the older `relations` block. Quotes, comments and
// every other byte stay.

import { joinLines, splitMarkdownPage } from '@quillmere/core/wiki/headerLines.ts'
import { LEGACY_RELATION_KEYS } from '@quillmere/core/wiki/legacyRelations.ts'
import { listItems, yamlListValue } from '@quillmere/core/wiki/yamlSubset.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { type LinkTest, replaceTrimmed, rewriteLinkInner, rewriteWikiLink } from './linkTargets.ts'

const KEY_LINE = /^([ \t]*([A-Za-z_][\w-]*)[ \t]*:)(.*)$/
const LIST_ITEM = /^([ \t]*-)((?:[ \t].*)?)$/
/**
 * No second bracket may follow the first, so a bare `[[Old]]` counts as one link and not as a
 * list.
 */
const FLOW_LIST = /^(\s*\[(?!\[))(.*)(\]\s*(?:#.*)?)$/
const WHOLE_WIKI_LINK = new RegExp(`^${wikiLinkRegExp().source}$`)

/**
 * Returns the page with the new name in its header. `matchesTopic` judges the `topic` field: if two pages have one
 * title, that field means the topic.
 */
export function rewriteFrontmatterRefs(
  text: string,
  matches: LinkTest,
  newRel: string,
  matchesTopic = matches,
): string {
  const { mark, header, body } = splitMarkdownPage(text)
  if (!header) return text
  // Both flags carry over from line to line, so the lines must be taken in order. The first tells
  // that the `relations` block is open, the second that its latest key is a known relation, which
  // owns the dashes below it.
  let isInRelations = false
  let isInRelation = false

  function rewriteLine(line: string): string {
    if (/^\s*(?:#|$)/.test(line)) return line
    // Tried ahead of the keys, because a dash may stand in the first column, where another line
    // would end the `relations` block.
    const [, dash, item = ''] = LIST_ITEM.exec(line) ?? []
    if (dash !== undefined) return isInRelation ? dash + rewriteYamlRef(item, matches, newRel) : line
    const [, label = '', key, value = ''] = KEY_LINE.exec(line) ?? []
    if (!/^[ \t]/.test(line)) {
      isInRelations = key === 'relations'
      isInRelation = false
      return key === 'topic' ? label + rewriteYamlRef(value, matchesTopic, newRel) : line
    }
    if (!isInRelations || key === undefined) return line
    isInRelation = LEGACY_RELATION_KEYS.some((relation) => relation === key)
    return isInRelation ? label + rewriteYamlRefList(value, matches, newRel) : line
  }

  const lines = header.lines.map(({ content, end }) => ({ content: rewriteLine(content), end }))
  return mark + joinLines([header.opening, ...lines, header.closing]) + body
}

/**
 * Rewrites each item of a list in brackets: ` [A, Old] # c` splits into the opening ` [`, the
 * items `A, Old` and the closing `] # c`. A value of any other form is taken as one reference.
 */
function rewriteYamlRefList(value: string, matches: LinkTest, newRel: string): string {
  const [, opening, items = '', closing] = FLOW_LIST.exec(value) ?? []
  if (opening === undefined) return rewriteYamlRef(value, matches, newRel)
  const rewritten = listItems(`[${items}]`).map((item) => rewriteYamlRef(item, matches, newRel, true))
  return opening + rewritten.join(',') + closing
}

function rewriteYamlRef(value: string, matches: LinkTest, newRel: string, isInList = false): string {
  if (/^\s*["']/.test(value)) {
    return value.replace(/^(\s*)(["'])(.*?)\2/, (whole, blanks: string, quote: string, quoted: string) => {
      const name = rewriteRefName(quoted.trim(), matches, newRel)
      if (name === null) return whole
      // Between the old quotes, this name would end the value early, so it is written afresh.
      if (name.includes(quote)) return blanks + yamlListValue(name, isInList)
      return blanks + quote + replaceTrimmed(quoted, () => name) + quote
    })
  }
  // A "#" begins a comment only at the start or after a blank: ` Old # mine` is cut at 5, ` C#
  // basics` not at all.
  const commentAt = value.search(/(?<=^|[ \t])#|$/)
  const rewritten = replaceTrimmed(value.slice(0, commentAt), (old) => {
    const name = rewriteRefName(old, matches, newRel)
    if (name === null) return old
    // A link goes without quotes unless its new name has a "#" after a blank, which would begin a
    // comment.
    return WHOLE_WIKI_LINK.test(old) && !/\s#/.test(name) ? name : yamlListValue(name, isInList)
  })
  return rewritten + value.slice(commentAt)
}

/**
 * Returns null for an empty name and for one that means another page; the callers then keep the
 * old text.
 */
function rewriteRefName(name: string, matches: LinkTest, newRel: string): string | null {
  if (name === '' || !matches(name)) return null
  const inner = WHOLE_WIKI_LINK.exec(name)?.[1]
  return inner === undefined ? rewriteLinkInner(name, newRel, matches) : rewriteWikiLink(inner, newRel, matches)
}
