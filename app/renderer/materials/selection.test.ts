/*
 * Plays clicks on the rows of a list and compares the ids left selected. Each step is a function
 * from one selection to the next, so a case is a list of steps applied in turn to an empty
 * selection.
 */
import { expect, test } from 'vitest'
import { extendTo, NOTHING_SELECTED, type Selection, toggleAll, toggleRow } from './selection.ts'

const shown = [...'abcdef']
const click = (id: string) => (selection: Selection) => toggleRow(selection, id)
const shiftClick = (id: string) => (selection: Selection) => extendTo(selection, id, shown)
const all = (rows: string) => (selection: Selection) => toggleAll(selection, [...rows])

// The expected text also fixes the order of selection. In the range that turns round, "c" is the
// anchor: reaching "e" gives "cde", then reaching "b" starts again from "c" alone and adds "b",
// hence "cb". In the range taken out, "b" was just deselected, so the range up to "d" is
// deselected with it.
test.each<[string, Array<(selection: Selection) => Selection>, string]>([
  ['rows one by one, in their order', [click('c'), click('a'), click('b'), click('a')], 'cb'],
  ['a range downwards', [click('b'), shiftClick('d')], 'bcd'],
  ['a range upwards', [click('d'), shiftClick('b')], 'dbc'],
  ['a range that becomes shorter', [click('a'), click('b'), shiftClick('e'), shiftClick('c')], 'abc'],
  ['a range that turns round', [click('c'), shiftClick('e'), shiftClick('b')], 'cb'],
  ['a range taken out again', [all('abcdef'), click('b'), shiftClick('d')], 'aef'],
  ['no range without a start', [shiftClick('c')], 'c'],
  ['no range from a row that is filtered out', [click('z'), shiftClick('c')], 'zc'],
  ['all that is shown, and nothing else', [click('f'), all('abc')], 'abc'],
  ['nothing, once all that is shown is selected', [click('f'), click('a'), all('a')], ''],
])('the user selects %s', (_name, steps, selected) => {
  // A Set keeps the order of insertion, so joining the ids shows it.
  const { ids } = steps.reduce((selection, step) => step(selection), NOTHING_SELECTED)
  expect([...ids].join('')).toBe(selected)
})
