/*
 * Checks that module code and picture data can be replaced by short placeholders and put back
 * unchanged. `collapseModules` returns the shortened text together with what it took out, and
 * `expandModules` needs that same result to fill a text that may have been edited in between.
 * Damaged or doubled placeholders must throw, so that no code is lost unnoticed.
 */
import { expect, test } from 'vitest'
import { collapseModules, expandModules, moduleId, moduleListText } from './moduleFold.ts'

/**
 * Awkward on purpose: the title has a bracket and a line break, which would spoil a placeholder of
 * one line, and `$&` and `$1` would be expanded if the code were passed to `replace` as a
 * replacement string.
 */
const CHART = '```quillmere-module {"title":"A]B\\nC","format":"react"}\nconst a = "$& $1"\n\n  deeper()\n```'
const BROKEN = '```quillmere-module {oops\n```'
/**
 * The lookahead skips empty lines, so the blank line within the code gets no trailing blanks.
 */
const indented = (fence: string) => fence.replace(/^(?=.)/gm, '  ')
/**
 * The unreadable header at the margin still folds, with the format "unknown"; the same fence
 * inside a quote stays as it is.
 */
const BODY = `Intro\n\n- item\n\n${indented(CHART)}\n\n${BROKEN}\n\n> ${BROKEN.replace('\n', '\n> ')}\n`

test.each(['\n', '\r\n'])('modules fold into placeholders and back, with the line end %j', (lineEnd) => {
  const body = BODY.replaceAll('\n', lineEnd)
  const folded = collapseModules(body)
  const { text, modules } = folded
  expect(text.split(lineEnd).filter(Boolean)).toEqual([
    'Intro',
    '- item',
    '  [quillmere-module m1: A B C (react, code omitted)]',
    '[quillmere-module m2:  (unknown, code omitted)]',
    '> ```quillmere-module {oops',
    '> ```',
  ])
  expect(expandModules(text, folded)).toBe(body)
  expect(moduleListText(modules, 'en')).toBe('Modules on this page: m1 "A]B\nC", m2.')
})

test('a module follows its placeholder, even a shortened one, and gets the new indentation', () => {
  // The ids decide, not the order or the title. `m2` gains two blanks per line, `m1` loses its
  // own, and the blank after its placeholder survives.
  expect(expandModules('  [quillmere-module m2: other]\n[quillmere-module m1] \n', collapseModules(BODY))).toBe(
    `${indented(BROKEN)}\n${CHART} \n`,
  )
})

test.each([
  ['[quillmere-module m12]', 'points to a module m12 that does not exist'],
  ['[quillmere-module m01]', 'points to a module m01'],
  ['[quillmere-module m2]\n[quillmere-module m2]', 'm2 () appears more than once'],
  ['- [quillmere-module m2]', 'a line of its own'],
  ['\t[quillmere-module m2]', 'a line of its own'],
  ['[quillmere-module m2] and more', 'a line of its own'],
])('the placeholder in %j is refused', (text, refusal) => {
  // Ids in placeholders are strict: `m01` is refused here, though `moduleId` reads " M02 " as
  // `m2`.
  expect(() => expandModules(text, collapseModules(BODY), 'en')).toThrow(refusal)
})

test("pictures' data becomes a placeholder, except in modules, and returns wherever the placeholder was moved", () => {
  const [pond, ice] = ['iVBOR+/', 'AAAA'].map((start) => `data:image/png;base64,${start.repeat(99)}==`)
  // The same picture stands in the module and in the text. Only the one in the text becomes `p2`;
  // the other leaves with the module's code.
  const module = CHART.replace('deeper()', `deeper("${ice}")`)
  const folded = collapseModules(`![Pond](${pond} "P")\n\n${module}\n\n<img src="${ice}"> data:image/gif;base64,R0lG`)
  expect(folded.text).toBe(
    '![Pond](quillmere-picture:p1 "P")\n\n[quillmere-module m1: A B C (react, code omitted)]\n\n<img src="quillmere-picture:p2"> data:image/gif;base64,R0lG',
  )
  expect(expandModules('[quillmere-module m1]\n![](quillmere-picture:p2) ![](quillmere-picture:p1)', folded)).toBe(
    `${module}\n![](${ice}) ![](${pond})`,
  )
  for (const damaged of ['p3', 'p', 'p1x', '', '1'])
    expect(() => expandModules(`![](quillmere-picture:${damaged})`, folded, 'en')).toThrow('points to no picture')
})

test('the model may write the id of a module in several forms', () => {
  // Case, outer blanks and leading zeros are forgiven. Anything else gives an empty string, while
  // "0" still gives an id.
  expect(['2', ' M02 ', '0', 'm', 'module 2', 'm2x'].map(moduleId)).toEqual(['m2', 'm2', 'm0', '', '', ''])
})
