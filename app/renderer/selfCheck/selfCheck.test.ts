/*
 * Runs the whole self-check against a small page with one uncaught error and compares the report
 * with the expected one. The page has text but neither the bookshelf title nor the import button,
 * so both scenarios must fail, each for its own reason.
 */
import { expect, test, vi } from 'vitest'
import { installSelfCheck } from './selfCheck.ts'

// jsdom has no layout, and so no `innerText`.
Object.defineProperty(document.body, 'innerText', { get: () => document.body.textContent })

test('a check reports the faults of the page, and the state that the page declares', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  installSelfCheck()
  // The class attribute lacks the data-state- prefix and so must not reach the state; the other
  // two appear as unit and url.
  document.body.innerHTML = '<p data-state-unit="home" data-state-url="/home" class="x">Overview</p>'
  // Must follow installSelfCheck, which adds the listener that records the error.
  window.dispatchEvent(new ErrorEvent('error', { message: 'broken' }))

  expect(await window.__verify.runAll()).toMatchObject([
    {
      scenarioId: 'bookshelf-loads',
      verdict: 'FAIL',
      checks: [
        { rule: 'Page has content, not blank', status: 'ok', detail: null },
        { rule: 'Bookshelf title is visible', status: 'fail', detail: 'Bookshelf title not found' },
        { rule: 'Import button is visible', status: 'fail', detail: 'Import button not found' },
      ],
    },
    {
      scenarioId: 'no-js-errors',
      verdict: 'FAIL',
      checks: [{ status: 'ok' }, { status: 'fail', detail: 'Found 1 JS errors' }],
      state: { 'has-content': 'true', 'js-errors': '1', unit: 'home', url: '/home' },
    },
  ])
  // An unknown id resolves with a verdict and does not reject.
  expect(await window.__verify.run('gone')).toEqual({ verdict: 'BLOCKED', reason: 'Scenario not found' })
})
