/*
 * Checks the order of versions in both directions, so that a pair must give opposite signs when
 * swapped.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './compareVersions.ts'

test.each([
  ['1.2.10', '1.2.9'],
  ['2.0.0', '1.9.9'],
  ['1.2.3', '1.2.3-beta.1'],
  ['1.2.3-alpha.10', '1.2.3-alpha.2'],
  ['1.2.3-alpha.1', '1.2.3-alpha'],
  ['1.2.3-alpha', '1.2.3-1'],
  ['1.2.3-beta', '1.2.3-alpha.9'],
])('%s is later than %s', (later, earlier) => {
  expect([Math.sign(compareVersions(later, earlier)), Math.sign(compareVersions(earlier, later))]).toEqual([1, -1])
})

// `1.2` and `1.2.3-` don't match the version pattern, and an invalid version counts as equal.
test.each([
  ['v1.2.3', ' 1.2.3+build.5 '],
  ['1.2', '1.0.0'],
  ['1.2.3-', '1.0.0'],
])('%s is no update for %s', (a, b) => {
  expect(compareVersions(a, b)).toBe(0)
})
