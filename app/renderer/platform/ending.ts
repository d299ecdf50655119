// Work that must be finished before the application ends. `pagehide` is no place for it: on a signal or a relaunch it
// does not come, and nothing after an `await` arrives. The host asks for this work instead, and waits 3 s at most.

import type { Unsubscribe } from '@quillmere/core/bridge/windowBridge.ts'

const works = new Set<() => unknown>()
const questions = new Set<() => boolean | Promise<boolean>>()

/** Every ending runs `work` and waits for it. It may run more than once, since the user can decide to stay. */
export function finishBeforeEnding(work: () => unknown): Unsubscribe {
  const entry = () => work()
  works.add(entry)
  return () => void works.delete(entry)
}

/** Makes an ending wait for an operation that has begun. Returns the operation's own outcome. */
export function awaitedByEnding<T>(operation: Promise<T>): Promise<T> {
  return operation.finally(finishBeforeEnding(() => operation))
}

/**
 * When the user closes the window, `mayClose` is asked after all work has finished; false keeps the window open. It
 * may take as long as the user needs to answer. A signal does not ask.
 */
export function askBeforeClosing(mayClose: () => boolean | Promise<boolean>): Unsubscribe {
  const entry = () => mayClose()
  questions.add(entry)
  return () => void questions.delete(entry)
}

/** Call this once, when the page starts. */
export function answerEndings(): void {
  window.velto?.app.onEnding({ finish: finishWork, mayClose })
  // A reload, which only developers and the crash screen use, does not wait. Writes that are sent at once arrive, unless
  // the main process is sending much to the page at that moment.
  window.addEventListener('pagehide', finishWork)
}

/**
 * Takes the focus from a text field. A field for a name stores what was typed when it loses the focus, but the browser
 * sends no such event when the field's view is removed or the application ends. Resolves when the work that this starts
 * has finished.
 */
export async function leaveField(): Promise<void> {
  const before = new Set(works)
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
  await Promise.allSettled([...works].flatMap((work) => (before.has(work) ? [] : work())))
}

/** Runs all work, also when some of it fails. */
export async function finishWork(): Promise<void> {
  void leaveField() // the work that this starts is among the works below
  const outcomes = await Promise.allSettled([...works].map(async (work) => work()))
  for (const outcome of outcomes) if (outcome.status === 'rejected') console.error('[ending]', outcome.reason)
}

export async function mayClose(): Promise<boolean> {
  for (const question of [...questions]) if (!(await question())) return false
  return true
}
