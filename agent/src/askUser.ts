// The tool with which the model puts questions to the user. Only the chat panel can show them, so outside clients
// never get it.

import type { ToolDefinition } from '@earendil-works/pi-coding-agent'
import type { Question } from '@quillmere/core/agent/protocol.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'

/** Resolves to one answer for each question, or to null when the user closes them. */
export type Ask = (questions: Question[], signal?: AbortSignal) => Promise<unknown[] | null>

export const ASK_USER_TOOL = 'ask_user'
/**
 * The schema and the cut in execute both use this limit, but the two descriptions spell out the 4
 * in words, so change them together.
 */
const MAX_QUESTIONS = 4

const DESCRIPTION: BothLanguages = {
  zh: '向用户提问，让用户做选择或补充信息。只在真的要用户决定时用：比如几个同名主题拿不准是哪个、要写进哪个主题、要不要覆盖。能自己查到的先查，不要为了确认用户已经说清楚的事来问。一次最多 4 个问题，每题给 2–5 个简短选项；用户也可以不选、自己写，或者跳过。',
  en: "Ask the user to choose or fill in something. Use it only when the user really has to decide: several Topics with the same name, which Topic to write into, whether to overwrite. Look things up yourself first, and don't ask to confirm what the user already said. At most 4 questions, each with 2–5 short options; the user may also type their own answer or skip.",
}
const DISMISSED: BothLanguages = {
  zh: '用户没有回答，关掉了问题。',
  en: 'The user dismissed the questions without answering.',
}

/**
 * Only the question itself is required, so a question may arrive without options.
 */
const PARAMETERS = {
  type: 'object',
  properties: {
    questions: {
      type: 'array',
      minItems: 1,
      maxItems: MAX_QUESTIONS,
      items: {
        type: 'object',
        properties: {
          question: { type: 'string', description: '问题，一句话' },
          options: { type: 'array', items: { type: 'string' }, description: '2–5 个简短选项' },
          multiple: { type: 'boolean', description: '是否可多选，默认单选' },
        },
        required: ['question'],
      },
    },
  },
  required: ['questions'],
}

/**
 * The tool only waits for `ask` and turns its result into text for the model.
 */
export function askUserTool(ask: Ask, lang: UiLanguage): ToolDefinition {
  return {
    name: ASK_USER_TOOL,
    label: ASK_USER_TOOL,
    description: DESCRIPTION[lang],
    parameters: PARAMETERS,
    executionMode: 'sequential',
    async execute(_callId, parameters, signal) {
      // The cast checks nothing. Of six questions the first four are asked, and a missing list
      // becomes an empty one, which is refused before the user is asked anything.
      const questions = ((parameters as { questions?: Question[] }).questions ?? []).slice(0, MAX_QUESTIONS)
      if (questions.length === 0) throw new Error('questions 不能为空')
      const answers = await ask(questions, signal)
      // Answers belong to questions by position: with three questions and two answers, the third
      // gets null. An empty array still yields JSON; only null counts as dismissed.
      const text = answers
        ? JSON.stringify(questions.map(({ question }, index) => ({ question, answer: answers[index] ?? null })))
        : DISMISSED[lang]
      // The details have no `result`, so outcomeOf counts even a dismissed call as done.
      return { content: [{ type: 'text', text }], details: { questions, answers } }
    },
  }
}
