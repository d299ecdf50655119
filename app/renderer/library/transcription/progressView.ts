// How far a transcription is, in the user's words.

import { i18n } from '../../i18n/index.ts'

export interface TranscribeProgressView {
  phase: string
  /** 0 to 100, or -1 for a step that does not change the percentage shown before. */
  percent: number
  label: string
}

/**
 * A step can have more fields than the main process sends today: steps that split a recording or count its sentences
 * are understood, too.
 */
export interface TranscribeStep {
  phase: string
  segments?: unknown
  sentences?: unknown
  done?: unknown
  total?: unknown
}

const STEPS = {
  extract: [5, 'extract'],
  upload: [8, 'upload'],
  download: [8, 'download'],
  chunked: [10, 'chunked'],
  asr: [15, 'submit'],
  asr_polling: [55, 'polling'],
  asr_sentence: [-1, 'sentences'],
  cache_hit: [95, 'cacheHit'],
  writing: [98, 'writing'],
  done: [100, 'done'],
} as const

export function transcribeProgressView(step: TranscribeStep): TranscribeProgressView {
  const { phase } = step
  if (phase === 'asr' && step.total !== undefined) {
    const [done, total] = [countOf(step.done), countOf(step.total, 1)]
    const percent = total > 0 ? Math.min(99, Math.round((done / total) * 100)) : 10
    return { phase, percent, label: i18n.t('import:transcribe.phase.asr', { done, total }) }
  }
  const [percent, text] = STEPS[phase as keyof typeof STEPS] ?? [0, 'processing']
  const count = countOf(phase === 'chunked' ? step.segments : step.sentences)
  return { phase, percent, label: i18n.t(`import:transcribe.phase.${text}`, { count }) }
}

function countOf(value: unknown, otherwise = 0): number {
  return typeof value === 'number' ? value : otherwise
}
