// All module frames of the window share one browser process. An endless loop in one stops them all, and goes on after
// its frame is removed: only taking every frame away ends the process. This file decides when frames are up. They
// start one after another, so that a start which never ends is blamed on the right module.

/** The time in which the browser ends the process once its last frame is gone. */
const PROCESS_END_MS = 400
/** The time without a sign of life after which a process is taken to be stuck. */
const SIGN_OF_LIFE_MS = 2000
const START_DELAY_MAX_MS = 50

export interface ProcessMember {
  /** Puts the frame up. `noteStarted` or `leaveProcess` must follow, or no other module starts. */
  start(): void
  /** Takes the frame down for a moment; `start` follows. */
  suspend(): void
  /** Asks the frame for a sign of life. */
  ping(): void
  /** Returns false in a hidden tab, whose modules let the others start first. */
  isShown(): boolean
}

let waiting: ProcessMember[] = []
let starting: ProcessMember | undefined
const running = new Set<ProcessMember>()
let pauseTimer: ReturnType<typeof setTimeout> | undefined
let lifeTimer: ReturnType<typeof setTimeout> | undefined

export function joinProcess(member: ProcessMember): void {
  waiting.push(member)
  startSoon()
}

export function noteStarted(member: ProcessMember): void {
  if (starting === member) starting = undefined
  startNext()
}

/** Removes a module. It may have left a loop behind, so those that stay are asked whether they still run. */
export function leaveProcess(member: ProcessMember): void {
  waiting = waiting.filter((other) => other !== member)
  if (running.delete(member)) {
    stopExpecting()
    for (const other of running) other.ping()
    if (running.size > 0) expectSignOfLife()
  }
  if (starting === member) starting = undefined
  startSoon()
}

/** Restarts the process unless `noteSignOfLife` follows soon. */
export function expectSignOfLife(): void {
  lifeTimer ??= setTimeout(restartProcess, SIGN_OF_LIFE_MS)
}

export function noteSignOfLife(): void {
  stopExpecting()
}

/** Takes every frame down, and starts them again in a new process. */
export function restartProcess(): void {
  stopExpecting()
  for (const member of running) member.suspend()
  waiting = [...running, ...waiting]
  running.clear()
  starting = undefined
  clearTimeout(pauseTimer)
  pauseTimer = setTimeout(() => {
    pauseTimer = undefined
    startNext()
  }, PROCESS_END_MS)
}

/**
 * Starts the next module after a moment: a page that opens shows its text first, and one that closes takes all its
 * modules along.
 */
function startSoon(): void {
  requestIdleCallback(startNext, { timeout: START_DELAY_MAX_MS })
}

function startNext(): void {
  if (starting || pauseTimer !== undefined) return
  starting = waiting.find((member) => member.isShown()) ?? waiting[0]
  if (!starting) return
  waiting = waiting.filter((other) => other !== starting)
  running.add(starting)
  starting.start()
}

function stopExpecting(): void {
  clearTimeout(lifeTimer)
  lifeTimer = undefined
}
