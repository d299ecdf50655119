/*
 * Passes on values as a model might write them, and checks that odd ones become a usable value, a
 * fallback or an error that lists the choices.
 */
import { expect, test } from 'vitest'
import {
  asStringArray,
  boolArg,
  countArg,
  ignoredArgsText,
  isoTime,
  readActionArg,
  spanArg,
  unusedArgs,
  withIgnored,
} from './args.ts'

// Numbers are floored, then clamped: '1e3' is 1000 and becomes 50, while '0' is raised to 1 only
// as a count. Unreadable values give the fallback 500, which the maximum of 50 does not limit.
test.each([
  ['0', 1, 0],
  ['-3', 1, 0],
  [2.9, 2, 2],
  [' 0x10 ', 16, 16],
  ['1e3', 50, 50],
  ...['', ' ', null, true, [5], '12abc', 'Infinity'].map((value) => [value, 500, 500]),
])('the argument %j is read as the count %d or as the span %d', (value, count, span) => {
  expect([countArg(value, 500, 50), spanArg(value, 500, 50)]).toEqual([count, span])
})

test('arguments of the wrong type do not throw', () => {
  expect([' Yes ', 1, true, 2, 'on', '是', {}].map(boolArg)).toEqual([true, true, true, false, false, false, false])
  expect([[' a ', '', null, 3, { id: 'b' }], 'a', undefined].map(asStringArray)).toEqual([
    ['a', '3', '{"id":"b"}'],
    ['a'],
    [],
  ])
  // 1e20 lies beyond the range of `Date`, so `toJSON` gives null, which becomes undefined.
  expect([86_400_000, 0, Number.NaN, 1e20, null].map(isoTime)).toEqual(['1970-01-02T00:00:00.000Z', ...Array(4)])
})

test('the case of an action does not matter; for a wrong one the error lists all actions', () => {
  const actions = [
    { action: 'list', usage: { zh: '列出', en: 'lists' } },
    { action: 'read', usage: { zh: '读', en: 'reads' } },
  ]
  expect(readActionArg('t', { action: ' LIST ' }, actions)).toBe('list')
  // A number is no text, so 5 counts as missing, not as unknown.
  expect(() => readActionArg('t', { action: 5 }, actions)).toThrow(
    't 缺少 action 参数（必传），可选：list（列出）；read（读）。',
  )
  expect(() => readActionArg('t', { action: 'Lst' }, actions, 'en')).toThrow(
    'Unrecognized t action "Lst". action is required; options: list (lists); read (reads).',
  )
})

test('the result names arguments that had no effect', async () => {
  // `n` and `flag` are listed because 0 and false count as given; the empty `note` does not.
  const unused = unusedArgs({ action: 'read', title: 'x', note: '', n: 0, flag: false, format: 'detailed' }, ['title'])
  expect(await withIgnored(Promise.resolve({ a: 1 }), ignoredArgsText('read', unused, 'en'))).toEqual({
    a: 1,
    ignored: 'action=read does not use these parameters; ignored this time: n, flag.',
  })
  // `toEqual` would overlook an `ignored` key holding undefined.
  expect(await withIgnored({ a: 1 }, ignoredArgsText('read', []))).toStrictEqual({ a: 1 })
})
