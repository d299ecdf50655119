// Between the text of a page and the blocks that its editor shows, and how a snapshot follows the user's saves.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { normalizeLeadingTitleDoc } from '@quillmere/core/wiki/leadingTitleDoc.ts'
import { normalizeLeadingTitle } from '@quillmere/core/wikiMarkup.ts'
import { wikiEditorSchema } from '../../wiki/format/extensions.ts'
import { splitMarkdownFrontmatter } from '../../wiki/format/frontmatter.ts'
import { docToMarkdown, markdownToDoc } from '../../wiki/format/markdown.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../../wiki/format/topicDocSchema.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { type Blocks, liveReviewChanges, mergeReviewBlocks } from './mergeBlocks.ts'

/** A save under review asks for the page and the snapshot from before it, and then twice for the two new ones. */
const REMEMBERED_TEXTS = 6
const remembered: Array<{ text: string; rel: string; blocks: Blocks }> = []

/** Throws for a native document that cannot be read. */
export function pageTextToBlocks(text: string, rel: string): Blocks {
  const known = remembered.find((entry) => entry.rel === rel && entry.text === text)
  return known?.blocks ?? remember(text, rel, parseBlocks(text, rel))
}

export function tryPageBlocks(text: string, rel: string): Blocks | null {
  try {
    return pageTextToBlocks(text, rel)
  } catch {
    // The caller falls back on the review without an editor.
    return null
  }
}

/** `frame` gives the header, the materials, and the spelling of the blocks that it has too. */
export function blocksToPageText(blocks: Blocks, frame: string, rel: string): string {
  const doc = { type: 'doc', content: blocks.length > 0 ? [...blocks] : [{ type: 'paragraph' }] }
  if (isNativePage(frame, rel)) return serializeNativeTopicDoc({ ...toNativeTopicDoc(frame), doc })
  const { body } = splitMarkdownFrontmatter(frame)
  return `${frame.slice(0, frame.length - body.length)}${docToMarkdown(doc, shownBody(frame, rel)).trimEnd()}\n`
}

/**
 * The snapshot after the user's text `saved` replaced `base`: the user's edits flow into it, and the assistant's
 * changes that the user did not touch stay pending.
 */
export function rebaseReviewSnapshot(snapshot: string, base: string, saved: string, rel: string): string {
  if (snapshot === base) return saved
  const savedBlocks = pageTextToBlocks(saved, rel)
  const merged = mergeReviewBlocks(pageTextToBlocks(base, rel), savedBlocks, pageTextToBlocks(snapshot, rel))
  if (liveReviewChanges(merged, savedBlocks).length === 0) return saved
  const rebased = blocksToPageText(merged, saved, rel)
  remember(rebased, rel, merged)
  return rebased
}

function parseBlocks(text: string, rel: string): Blocks {
  const doc = isNativePage(text, rel)
    ? normalizeLeadingTitleDoc(toNativeTopicDoc(text).doc, titleOfRel(rel)).doc
    : markdownToDoc(shownBody(text, rel))
  try {
    // The editor's own blocks have every attribute filled in, and these are compared with them.
    const filled: EditorNode = wikiEditorSchema().nodeFromJSON(doc).toJSON()
    return filled.content ?? []
  } catch {
    // Blocks that the schema does not know can still be compared.
    return doc.content ?? []
  }
}

function isNativePage(text: string, rel: string): boolean {
  return rel.startsWith('questions/') || parseNativeTopicDoc(text) !== null
}

function shownBody(text: string, rel: string): string {
  return normalizeLeadingTitle(splitMarkdownFrontmatter(text).body.trimEnd(), titleOfRel(rel)).body
}

function remember(text: string, rel: string, blocks: Blocks): Blocks {
  remembered.unshift({ text, rel, blocks })
  remembered.splice(REMEMBERED_TEXTS)
  return blocks
}
