// Recognised speech comes without punctuation and paragraphs. The chat model adds both, a batch of sentences at a time.
// Where that fails, the sentences stay as they were recognised.

import type { TranscriptCleanup, TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import { invoke } from '../../platform/index.ts'
import { getDeepseekApiKey } from '../apiKeys.ts'
import { chatCompletion } from '../chatModel.ts'

export const CLEANUP_BATCH_SIZE = 100

const INSTRUCTIONS = `下面是语音转写的逐句结果，每行格式为「序号: 文本」。
只做两件事：①为每句补全标点；②把连续的句子归拢成自然段。
严禁合并、拆分、增删或改写句子，序号与句子必须一一对应保持不变。
保持原语言，不要翻译：原文是什么语言就用什么语言输出（Keep the original language; do not translate）。
返回 JSON：{"sentences":[{"idx":0,"text":"补标点后的文本"}...],"paragraphs":[[0,1],[2,3,4]]}（paragraphs 为每段包含的句子序号，序号沿用上面给出的原序号）。`

type Sentence = Pick<TranscriptSegment, 'idx' | 'text'>

interface CleanBatch {
  /** The cleaned texts by the number of their sentence. */
  texts: ReadonlyMap<number, string>
  /** The sentences of each paragraph, as far as the model's answer can be trusted. */
  paragraphs: readonly unknown[]
}

/** Leaves the transcript as it is when there is no key for the chat model. */
export async function cleanupTranscript(bookId: string, sentences: readonly Sentence[]): Promise<void> {
  if (sentences.length === 0) return
  const apiKey = await getDeepseekApiKey()
  if (!apiKey) return

  const updates: TranscriptCleanup[] = []
  let firstParagraph = 0
  for (let start = 0; start < sentences.length; start += CLEANUP_BATCH_SIZE) {
    const batch = sentences.slice(start, start + CLEANUP_BATCH_SIZE)
    const { texts, paragraphs } = (await cleanOrWarn(batch, apiKey)) ?? asHeard(batch)
    const { paragraphOf, count } = numberParagraphs(paragraphs)
    for (const { idx, text } of batch) {
      const paragraph = firstParagraph + (paragraphOf.get(idx) ?? 0)
      updates.push({ idx, cleanText: texts.get(idx) || text, paragraph })
    }
    firstParagraph += Math.max(1, count)
  }
  await invoke('write_transcript_cleanup', { bookId, updates })
}

async function cleanOrWarn(batch: readonly Sentence[], apiKey: string): Promise<CleanBatch | null> {
  try {
    return await cleanTranscriptBatch(batch, apiKey)
  } catch (error) {
    console.warn('[transcription] batch cleanup failed, falling back to raw text for this batch:', error)
    return null
  }
}

/** Returns null when the answer does not hold exactly the sentences of the batch. */
async function cleanTranscriptBatch(batch: readonly Sentence[], apiKey: string): Promise<CleanBatch | null> {
  const { content } = await chatCompletion(
    'transcriptClean',
    [{ role: 'user', content: transcriptCleanupPrompt(batch) }],
    { temperature: 0, responseFormat: 'json', apiKey },
  )
  const { sentences = [], paragraphs } = JSON.parse(content || '{}')
  const texts = new Map<number, string>()
  for (const { idx, text } of sentences) texts.set(Number(idx), String(text ?? '').trim())
  if (texts.size !== batch.length || !batch.every(({ idx }) => texts.has(idx))) return null
  const isGrouped = Array.isArray(paragraphs) && paragraphs.length > 0
  return { texts, paragraphs: isGrouped ? paragraphs : asHeard(batch).paragraphs }
}

function transcriptCleanupPrompt(batch: readonly Sentence[]): string {
  return [INSTRUCTIONS, '', ...batch.map(({ idx, text }) => `${idx}: ${text}`)].join('\n')
}

function asHeard(batch: readonly Sentence[]): CleanBatch {
  return { texts: new Map(), paragraphs: [batch.map(({ idx }) => idx)] }
}

/** Returns the paragraph of each sentence, counted from 0 within the batch. */
function numberParagraphs(paragraphs: readonly unknown[]): { paragraphOf: Map<number, number>; count: number } {
  const paragraphOf = new Map<number, number>()
  let count = 0
  for (const [paragraph, members] of paragraphs.entries()) {
    if (!Array.isArray(members) || members.length === 0) continue
    for (const idx of members) paragraphOf.set(Number(idx), paragraph)
    count = paragraph + 1
  }
  return { paragraphOf, count }
}
