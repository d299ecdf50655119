// Marks a rejection in the undo history. Taking it back brings the assistant's words into the page again, and they are
// still to be reviewed: without the mark they would count as words that the user has typed.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { Step, StepResult } from '@tiptap/pm/transform'

/** Changes no text. The history runs its inverse when the user takes the rejection back. */
class RejectionStep extends Step {
  readonly isTakenBack: boolean

  constructor(isTakenBack: boolean) {
    super()
    this.isTakenBack = isTakenBack
  }

  override apply(doc: Node): StepResult {
    return StepResult.ok(doc)
  }

  override invert(): Step {
    return new RejectionStep(!this.isTakenBack)
  }

  override map(): Step {
    return this
  }

  override toJSON() {
    return { stepType: 'rejection', isTakenBack: this.isTakenBack }
  }
}

export function markRejection(tr: Transaction): void {
  tr.step(new RejectionStep(false))
}

export const takesRejectionBack = ({ steps }: Transaction): boolean =>
  steps.some((step) => step instanceof RejectionStep && step.isTakenBack)
