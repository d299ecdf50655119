/*
 * Checks the percentage and the English label that `transcribeProgressView` gives for a step,
 * including counts that are missing or zero and an unknown phase.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { transcribeProgressView } from './progressView.ts'

// `changeLanguage` resolves to a function, which Vitest would call as a teardown if the hook
// returned it; `void` prevents that.
beforeAll(async () => void (await i18n.changeLanguage('en')))

// With a total, the percentage is done / total, so 3 of 4 gives 75, but 4 of 4 stops at 99: only
// the phase "done" shows 100.
test.each([
  [{ phase: 'asr' }, 15, 'Submitting transcription job…'],
  [{ phase: 'asr', done: 3, total: 4 }, 75, 'Transcribing 3/4 segments'],
  [{ phase: 'asr', done: 4, total: 4 }, 99, 'Transcribing 4/4 segments'],
  [{ phase: 'asr', total: 0 }, 10, 'Transcribing 0/0 segments'],
  [{ phase: 'chunked', segments: 1 }, 10, 'Preparing to transcribe 1 segment'],
  [{ phase: 'asr_sentence', sentences: 12 }, -1, 'Transcribing… 12 sentences so far'],
  [{ phase: 'done', sentences: 12 }, 100, 'Transcription complete'],
  [{ phase: 'new' }, 0, 'Processing…'],
])('the step %j is shown with %i percent as "%s"', (step, percent, label) => {
  expect(transcribeProgressView(step)).toEqual({ phase: step.phase, percent, label })
})
