// Turns the text of a page into the blocks that its editor shows, and back.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { topicNativeRel } from '@quillmere/core/wiki/folders.ts'
import { normalizeLeadingTitleDoc } from '@quillmere/core/wiki/leadingTitleDoc.ts'
import { normalizeLeadingTitle } from '@quillmere/core/wikiMarkup.ts'
import { wikiEditorSchema } from '../format/extensions.ts'
import { joinPageText, pageHead, splitMarkdownFrontmatter } from '../format/frontmatter.ts'
import { type LoadedBody, loadBody } from '../format/markdown.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { titleOfRel } from '../paths.ts'
import { type Blocks, liveReviewChanges, mergeReviewBlocks } from './assistantChanges.ts'

interface KnownText {
  text: string
  rel: string
  blocks: Blocks
  /** Writes other blocks in the spelling of this text. */
  write?: LoadedBody['write']
}

/** Reading a long page takes a noticeable time, and every keep and save under review needs the texts of the last. */
const REMEMBERED_TEXTS = 4
let remembered: KnownText[] = []

/** Throws for a native document that cannot be read. */
export function pageTextToBlocks(text: string, rel: string): Blocks {
  return knownText(text, rel).blocks
}

export function tryPageBlocks(text: string, rel: string): Blocks | null {
  try {
    return pageTextToBlocks(text, rel)
  } catch {
    // The caller falls back on the review without an editor.
    return null
  }
}

/**
 * `frame` gives the header, the materials, the ending and the spelling of the blocks that it has too. The blocks must
 * have been read from page texts: they are remembered as those of the result.
 */
export function blocksToPageText(blocks: Blocks, frame: string, rel: string): string {
  const doc = { type: 'doc', content: blocks.length > 0 ? [...blocks] : [{ type: 'paragraph' }] }
  const text = isNativePage(frame, rel)
    ? serializeNativeTopicDoc({ ...toNativeTopicDoc(frame), doc })
    : `${joinPageText(pageHead(frame), writerOf(frame, rel)(wikiEditorSchema().nodeFromJSON(doc)))}${tailOf(frame)}`
  if (text !== frame) remember({ text, rel, blocks: doc.content })
  return text
}

/**
 * Returns the snapshot after the user's text `saved` replaced `base`: the user's edits flow into it, and the
 * assistant's changes that the user did not touch stay pending.
 */
export function rebaseReviewSnapshot(snapshot: string, base: string, saved: string, rel: string): string {
  if (snapshot === base) return saved
  const [baseBlocks, snapshotBlocks] = [pageTextToBlocks(base, rel), pageTextToBlocks(snapshot, rel)]
  const savedBlocks = pageTextToBlocks(saved, rel)
  const merged = mergeReviewBlocks(baseBlocks, savedBlocks, snapshotBlocks)
  return liveReviewChanges(merged, savedBlocks).length === 0 ? saved : blocksToPageText(merged, saved, rel)
}

/** Returns the white space at the end of the file, if there is a body to end. */
function tailOf(text: string): string {
  const body = text.slice(pageHead(text).length)
  return body.trim() ? body.slice(body.trimEnd().length) : '\n'
}

function knownText(text: string, rel: string): KnownText {
  return remember(remembered.find((known) => known.rel === rel && known.text === text) ?? readText(text, rel))
}

function remember(known: KnownText): KnownText {
  remembered = [known, ...remembered.filter((other) => other !== known)].slice(0, REMEMBERED_TEXTS)
  return known
}

function readText(text: string, rel: string): KnownText {
  if (isNativePage(text, rel)) {
    return { text, rel, blocks: blocksOf(normalizeLeadingTitleDoc(toNativeTopicDoc(text).doc, titleOfRel(rel)).doc) }
  }
  const { doc, write } = loadShownBody(text, rel)
  return { text, rel, blocks: blocksOf(doc), write }
}

function writerOf(text: string, rel: string): LoadedBody['write'] {
  return knownText(text, rel).write ?? loadShownBody(text, rel).write
}

function loadShownBody(text: string, rel: string): LoadedBody {
  return loadBody(normalizeLeadingTitle(splitMarkdownFrontmatter(text).body.trimEnd(), titleOfRel(rel)).body)
}

function blocksOf(doc: EditorNode): Blocks {
  try {
    // The editor's own blocks have every attribute filled in, and these are compared with them.
    const filled: EditorNode = wikiEditorSchema().nodeFromJSON(doc).toJSON()
    return filled.content ?? []
  } catch {
    // Blocks that the schema does not know can still be compared.
    return doc.content ?? []
  }
}

export function isNativePage(text: string, rel: string): boolean {
  return topicNativeRel(rel) !== null || parseNativeTopicDoc(text) !== null
}
