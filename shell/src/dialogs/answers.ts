// Prepared answers in place of dialogs, so that a test can drive the application past one.

import { readFileSync } from 'node:fs'
import type { Dialogs } from './types.ts'

/**
 * Each dialog takes the next line of the file. The file is read anew each time, so that a test can append answers
 * while the application runs. `null` stands for a cancel.
 */
export function preparedDialogs(file: string): Dialogs {
  let taken = 0

  function next(dialog: string): unknown {
    const lines = readFileSync(file, 'utf8').split('\n')
    const line = lines.filter((text) => text.trim() !== '')[taken]
    if (line === undefined) throw new Error(`No answer is left in ${file} for this dialog: ${dialog}`)
    taken += 1
    return JSON.parse(line)
  }

  function misfit(dialog: string, answer: unknown): Error {
    return new Error(`The answer ${JSON.stringify(answer)} in ${file} does not fit this dialog: ${dialog}`)
  }

  return {
    async open({ title }) {
      const dialog = `open ${title ?? ''}`
      const answer = next(dialog)
      const paths = Array.isArray(answer) ? answer : answer === null ? [] : [answer]
      if (!paths.every((path) => typeof path === 'string')) throw misfit(dialog, answer)
      return paths
    },
    async save({ title }) {
      const dialog = `save ${title ?? ''}`
      const answer = next(dialog)
      if (answer !== null && typeof answer !== 'string') throw misfit(dialog, answer)
      return answer
    },
    async ask({ message }) {
      const dialog = `question ${message}`
      const answer = next(dialog)
      if (typeof answer !== 'boolean') throw misfit(dialog, answer)
      return answer
    },
  }
}
