/*
 * Checks that stored display settings are read field by field, with defaults for whatever is
 * unusable.
 */
import { expect, test } from 'vitest'
import { readTopicsDisplay } from './topicsDisplay.ts'

test.each([
  ['', {}],
  ['{broken', {}],
  ['["list"]', {}],
  ['null', {}],
  ['{"layout":"grid","group":"None","sort":"name","more":1}', { sort: 'name' }],
  ['{"layout":"board","collapsed":[]}', { layout: 'board' }],
  ['{"collapsed":{"已回答":"yes","foo":true,"未解答":true}}', { collapsed: { 未解答: true } }],
  ['{"collapsed":{}}', { collapsed: {} }],
])('the display settings survive a stored text like %s', (stored, expected) => {
  localStorage.setItem('velto.topicsDisplay', stored)
  const defaults = { layout: 'folder', group: 'status', sort: 'recent', collapsed: { 已回答: true } }
  // The spread replaces `collapsed` as a whole, so an expected `{}` means that not even 已回答 is
  // collapsed.
  expect(readTopicsDisplay()).toEqual({ ...defaults, ...expected })
})
