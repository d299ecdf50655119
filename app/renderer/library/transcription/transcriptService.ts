// The text of a recording as paragraphs with their times, and the place where listening was left off.

import { select } from '../../db/query.ts'
import { readSetting, saveSetting } from '../../db/settings.ts'
import { isLatinSeam } from '../articles/plainText.ts'

export interface TranscriptBlock {
  startMs: number
  endMs: number
  text: string
  /** The number of its first sentence. */
  segIdxStart: number
  /** Counts from 0; null when the recognition did not tell speakers apart. */
  speakerId: number | null
}

export interface TranscriptSentence {
  idx: number
  startMs: number
  endMs: number
  /** The text as it was recognised. */
  text: string
  /** The text with punctuation. */
  cleanText: string | null
  paragraph: number | null
  speakerId: number | null
}

/** Returns the blocks in the order of their times. The assistant's tools read a recording this way, too. */
export async function loadTranscriptBlocks(bookId: string): Promise<TranscriptBlock[]> {
  const sentences = await select<TranscriptSentence>(
    `SELECT idx, start_ms AS startMs, end_ms AS endMs, text, clean_text AS cleanText, paragraph, speaker_id AS speakerId
     FROM transcript_segments WHERE book_id = ? ORDER BY idx`,
    [bookId],
  )
  return groupIntoBlocks(sentences)
}

/**
 * Makes a block of each paragraph, or of each sentence while there are no paragraphs. Another speaker begins a new
 * block.
 */
export function groupIntoBlocks(sentences: readonly TranscriptSentence[]): TranscriptBlock[] {
  const blocks: TranscriptBlock[] = []
  let previous: TranscriptSentence | undefined
  for (const sentence of sentences) {
    const { idx, startMs, endMs, paragraph, speakerId } = sentence
    const text = sentence.cleanText?.trim() ? sentence.cleanText : sentence.text
    const block = blocks.at(-1)
    if (block && paragraph !== null && paragraph === previous?.paragraph && speakerId === previous.speakerId) {
      block.text += isLatinSeam(block.text, text) ? ` ${text}` : text
      block.endMs = endMs
    } else {
      blocks.push({ startMs, endMs, text, segIdxStart: idx, speakerId })
    }
    previous = sentence
  }
  return blocks
}

/** Returns the index of the last block that has begun at `positionMs`, or -1 before the first one. */
export function findBlockAt(blocks: readonly TranscriptBlock[], positionMs: number): number {
  let [begun, notBegun] = [-1, blocks.length]
  while (notBegun - begun > 1) {
    const middle = (begun + notBegun) >> 1
    if ((blocks[middle]?.startMs ?? 0) <= positionMs) begun = middle
    else notBegun = middle
  }
  return begun
}

/** Returns minutes and seconds. The minutes go on counting past the hour. */
export function formatTimecode(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

const positionKey = (bookId: string) => `transcript_pos:${bookId}`

/** Returns milliseconds; 0 when no position is stored. */
export async function getTranscriptPosition(bookId: string): Promise<number> {
  const position = Number(await readSetting(positionKey(bookId)))
  return Number.isFinite(position) && position > 0 ? position : 0
}

export async function saveTranscriptPosition(bookId: string, positionMs: number): Promise<void> {
  await saveSetting(positionKey(bookId), String(Math.round(positionMs)))
}
