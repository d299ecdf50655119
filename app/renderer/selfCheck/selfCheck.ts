// Defines `window.__verify`, by which a program that drives the window checks whether the page works.

import { type Rule, rules, type Scenario, type StateSnapshot, scenarios } from './scenarios.ts'

/**
 * The wait before each snapshot, in milliseconds, which lets the page finish rendering. It applies
 * to every scenario, so two scenarios take at least 400 ms.
 */
const SETTLING_MS = 200

interface CheckResult {
  scenarioId: string
  verdict: 'PASS' | 'FAIL'
  checks: Array<{ rule: string; status: 'ok' | 'fail'; detail: string | null }>
  state: StateSnapshot
}

interface Blocked {
  verdict: 'BLOCKED'
  reason: string
}

declare global {
  interface Window {
    /** The messages of all uncaught errors. */
    __autotest_errors: string[]
    __verify: {
      version: string
      manifest(): Array<Pick<Scenario, 'id' | 'description' | 'probe'>>
      run(id: string): Promise<CheckResult | Blocked>
      runAll(): Promise<Array<CheckResult | Blocked>>
    }
  }
}

/**
 * Call this before any check: the snapshot reads the error list that is created here, and errors
 * thrown earlier are not recorded.
 */
export function installSelfCheck(): void {
  const errors: string[] = []
  // The window holds the same array that the listeners fill. Nothing empties it between runs, so
  // one error fails the error rule in all later runs too.
  window.__autotest_errors = errors
  window.addEventListener('error', (event) => errors.push(event.message))
  window.addEventListener('unhandledrejection', (event) => errors.push(String(event.reason)))

  window.__verify = {
    version: '1.0',
    manifest: () => scenarios.map(({ id, description, probe }) => ({ id, description, probe })),
    run,
    // The scenarios run one after another, and the results keep the order of the list.
    async runAll() {
      const results = []
      for (const { id } of scenarios) results.push(await run(id))
      return results
    },
  }
  console.log('[AutoTest] window.__verify ready v1.0, scenarios:', scenarios.length)
}

/**
 * Waits, takes one snapshot, and judges all rules of the scenario by that same snapshot. It only
 * reads the page and performs no actions on it.
 */
async function run(id: string): Promise<CheckResult | Blocked> {
  if (!scenarios.some((scenario) => scenario.id === id)) return { verdict: 'BLOCKED', reason: 'Scenario not found' }
  await new Promise((resolve) => setTimeout(resolve, SETTLING_MS))
  const state = captureStateSnapshot()
  // For 'no-js-errors' this leaves two rules: the one for content, which applies everywhere, and
  // the one for errors.
  const checks = rules.filter((rule) => appliesTo(rule, id)).map((rule) => toCheck(rule, state))
  const verdict = checks.every(({ status }) => status === 'ok') ? 'PASS' : 'FAIL'
  return { scenarioId: id, verdict, checks, state }
}

/**
 * All values are strings, also the flags and the count, so the rules compare with 'true' and '0'.
 */
function captureStateSnapshot(): StateSnapshot {
  // biome-ignore lint/performance/useDomNodeTextContent: only what can be seen counts
  const text = document.body.innerText
  const state: StateSnapshot = {
    'has-content': String(text.trim() !== ''),
    'has-bookshelf': String(text.includes('我的书架')),
    'has-import-btn': String(text.includes('导入书籍')),
    'js-errors': String(window.__autotest_errors.length),
    url: location.pathname,
  }
  // A screen can add to these values or replace them.
  for (const { name, value } of document.querySelector('[data-state-unit]')?.attributes ?? []) {
    // The prefix is cut off: data-state-unit="home" gives unit: 'home'. As this runs after the
    // defaults, data-state-url replaces the path from the location. Only the first element with
    // data-state-unit is read.
    if (name.startsWith('data-state-')) state[name.slice('data-state-'.length)] = value
  }
  return state
}

function appliesTo({ onlyScenarios }: Rule, scenarioId: string): boolean {
  return onlyScenarios === null || onlyScenarios.includes(scenarioId)
}

/**
 * The text that a rule returns is both the sign of the fault and its explanation; null means that
 * the rule holds.
 */
function toCheck({ description, check }: Rule, state: StateSnapshot): CheckResult['checks'][number] {
  const detail = check(state)
  return { rule: description, status: detail === null ? 'ok' : 'fail', detail }
}
