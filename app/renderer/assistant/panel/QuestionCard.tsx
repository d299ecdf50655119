// The assistant's questions, shown one at a time, and the answered questions as they stay in the chat.

import type { Question } from '@quillmere/core/agent/protocol.ts'
import { Check, MessageCircleQuestionMark } from 'lucide-react'
import { useId, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, focusRingInside, Input } from '../../ui/index.ts'
import { onFirstClick } from '../../widgets/firstClick.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import type { Answer, BlockOf } from '../chatBlocks.ts'
import { answerQuestion } from '../conversation.ts'
import { joined, returnToComposer } from '../messages.ts'
import { focusComposer, setOwnAnswers } from '../useAgentStore.ts'
import { ExpandableStep } from './steps.tsx'

/**
 * Both arrays run parallel to the questions, with one entry for each, so an index means the same
 * question in all three.
 */
interface Progress {
  index: number
  /**
   * Null stands for a question that is skipped or not yet answered.
   */
  answers: Answer[]
  /** The text in each question's field. */
  texts: string[]
}

/** The answers in progress. They outlive the card, since the user may close the panel to look something up. */
const progressOf = new WeakMap<Question[], Progress>()

/**
 * Every answer passes through commit, which either moves on or finishes. With two single-choice
 * questions, a click on "A" stores ["A", null] and shows the second; skipping that one finishes
 * with ["A", null].
 */
export function QuestionCard({ block: { id, questions } }: { block: BlockOf<'question'> }) {
  const { t } = useTranslation('agent')
  const titleId = useId()
  const card = useRef<HTMLFieldSetElement>(null)
  // The lookup goes by the identity of the questions array: a card mounted again with the same
  // array resumes where it was, while a copy of it would start afresh.
  const [progress, setProgress] = useState<Progress>(
    () => progressOf.get(questions) ?? { index: 0, answers: questions.map(() => null), texts: questions.map(() => '') },
  )
  const { index, answers, texts } = progress
  // The scroll happens before the browser paints, so the next question does not first appear out
  // of place. The first question never scrolls the chat from here.
  useLayoutEffect(() => {
    if (index > 0) card.current?.scrollIntoView({ block: 'nearest' })
  }, [index])

  // The fallback keeps an empty list of questions from throwing here.
  const { question, options = [], multiple = false } = questions[index] ?? {}
  // A field with only spaces gives an empty string, which counts as no words at all.
  const own = texts[index]?.trim()
  // Where only one answer is possible, the user's own words stand in place of an option.
  const chosen = own && !multiple ? [] : [answers[index] ?? []].flat().filter((text) => options.includes(text))
  const isLast = index === questions.length - 1

  // The new progress builds on that of the current render, so a second call in the same event
  // would undo the first. Callers therefore pass everything that changes in one call, as commit
  // does with the index and the answers.
  function change(next: Partial<Progress>): void {
    const changed = { ...progress, ...next }
    progressOf.set(questions, changed)
    setProgress(changed)
    // Until the questions are finished nothing has been sent, so null makes the words of every
    // field count, even those already committed.
    setOwnAnswers(wordsOutside(null, changed.texts))
  }

  // Null dismisses all the questions. Words that are in no answer go back to the composer: if the
  // user typed "Tuesday" and then clicked an option instead, "Tuesday" is returned.
  function finish(all: Answer[] | null): void {
    answerQuestion(id, all)
    returnToComposer({ text: wordsOutside(all, texts), attachments: [], quote: null })
    focusComposer()
  }

  // The text field has no key, so the same element serves every question. After Enter the focus
  // stays in it and the user can type on; otherwise the card takes it, which its tabIndex allows.
  function goTo(next: Partial<Progress>): void {
    change(next)
    // The pressed button has disappeared with its question, and the focus with it.
    if (!(document.activeElement instanceof HTMLInputElement)) card.current?.focus()
  }

  // The answers are copied with one entry replaced, so the array in the state is not changed. The
  // last answer goes straight to finish, since the state would not hold it yet. A null also erases
  // an earlier answer.
  function commit(answer: Answer): void {
    if (isLast) finish(answers.with(index, answer))
    else goTo({ index: index + 1, answers: answers.with(index, answer) })
  }

  // A multiple choice toggles and waits for submit: with "A" and "C" chosen, a click on "A" leaves
  // ["C"]. A single choice is committed at once.
  function choose(option: string): void {
    const toggled = chosen.includes(option) ? chosen.filter((other) => other !== option) : [...chosen, option]
    if (multiple) change({ answers: answers.with(index, toggled) })
    else commit(option)
  }

  // The set drops the user's words if they repeat a chosen option: "A" chosen and "A" typed gives
  // ["A"]. A multiple choice with nothing chosen or typed counts as skipped.
  function submit(): void {
    if (own) commit(multiple ? [...new Set([...chosen, own])] : own)
    else commit(chosen.length > 0 ? chosen : null)
  }

  // The key on the options makes new buttons for each question, even where two questions share an
  // option's text.
  return (
    <fieldset
      ref={card}
      tabIndex={-1}
      aria-labelledby={titleId}
      className="-mt-2 min-w-0 scroll-my-4 rounded-menu border border-line-2 p-3 outline-none"
    >
      {questions.length > 1 && (
        <p className="mb-0.5 text-ink-3 text-tiny">{t('qProgress', { n: index + 1, total: questions.length })}</p>
      )}
      <p id={titleId} className="wrap-anywhere font-semibold">
        {question}
      </p>
      <div key={index} className="-mx-1.5 mt-1.5">
        {[...new Set(options)].map((option) => (
          <Option
            key={option}
            option={option}
            multiple={multiple}
            isChosen={chosen.includes(option)}
            onChoose={choose}
          />
        ))}
      </div>
      <Input
        aria-label={t('qOtherPlaceholder')}
        placeholder={t('qOtherPlaceholder')}
        value={texts[index]}
        onChange={(event) => change({ texts: texts.with(index, event.target.value) })}
        onKeyDown={(event) => {
          // Enter that confirms a word in an input method must not submit the answer.
          if (event.key !== 'Enter' || !own || isComposing(event)) return
          event.preventDefault()
          if (!event.repeat) submit() // the next question may hold words too
        }}
        className="mt-1.5"
      />
      <div className="mt-3 -ml-1.5 flex items-center gap-0.5">
        {index > 0 && (
          <Button variant="ghost" size="sm" className="px-1.5" onClick={onFirstClick(() => goTo({ index: index - 1 }))}>
            {t('qPrev')}
          </Button>
        )}
        <Button variant="ghost" size="sm" className="px-1.5" onClick={onFirstClick(() => finish(null))}>
          {t('qDismiss')}
        </Button>
        <Button variant="outline" size="sm" className="ml-auto" onClick={onFirstClick(() => commit(null))}>
          {t('qSkip')}
        </Button>
        {(multiple || own) && (
          <Button size="sm" className="ml-1.5" onClick={onFirstClick(submit)}>
            {t(isLast ? 'qSubmit' : 'qNext')}
          </Button>
        )}
      </div>
    </fieldset>
  )
}

/** Returns the words in the questions' fields that are in no answer. */
function wordsOutside(answers: Answer[] | null, texts: readonly string[]): string {
  // Answers hold trimmed words, so the fields must be trimmed too, or the comparison below would
  // miss them.
  const words = texts.map((text) => text.trim())
  // Each text is compared only with the answer to its own question. Flattening lets a string, a
  // list and null be searched alike.
  return joined(...words.filter((text, index) => ![answers?.[index] ?? []].flat().includes(text)))
}

export function AnsweredQuestions({ block: { questions, answers } }: { block: BlockOf<'question'> }) {
  const { t } = useTranslation('agent')
  // Answers of null, as after a dismissal, mark every question as skipped. A list such as ["A",
  // "B"] reads "→ A、B".
  const pairs = questions.map(
    ({ question }, index) => `${question}\n→ ${[answers?.[index] ?? t('qSkipped')].flat().join('、')}`,
  )
  return <ExpandableStep icon={MessageCircleQuestionMark} label={t('qAsked')} detail={pairs.join('\n\n')} />
}

/**
 * The text is also the option's identity, which works because the card removes duplicates first.
 */
interface OptionProps {
  option: string
  multiple: boolean
  isChosen: boolean
  onChoose: (option: string) => void
}

/**
 * An option to click. The kit's radio button does not fit: its arrow keys would choose, and a choice answers the
 * question at once.
 */
function Option({ option, multiple, isChosen, onChoose }: OptionProps) {
  // The button keeps no state: the card decides what is chosen, so an earlier choice shows again
  // when the user goes back.
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both of its roles can be checked
    <button
      type="button"
      role={multiple ? 'checkbox' : 'radio'}
      aria-checked={isChosen}
      onClick={onFirstClick(() => onChoose(option))}
      className={cn(
        'flex w-full cursor-default gap-2.5 rounded-control px-1.5 py-1.25 text-left transition-colors duration-120 hover:bg-hover active:bg-press',
        focusRingInside,
      )}
    >
      <span
        className={cn(
          'mt-0.75 grid size-4 shrink-0 place-items-center border text-paper',
          multiple ? 'rounded-badge' : 'rounded-full',
          isChosen ? 'border-accent bg-accent' : 'border-edge bg-paper',
        )}
      >
        {isChosen &&
          (multiple ? <Check className="size-3 stroke-3" /> : <span className="size-1.5 rounded-full bg-paper" />)}
      </span>
      <span className="wrap-anywhere min-w-0">{option}</span>
    </button>
  )
}
