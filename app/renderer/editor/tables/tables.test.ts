/*
 * Mounts the page editor on a short Markdown text, selects or presses keys in it, and compares
 * what comes out. Results are checked as compact strings: `cellsOf` draws the table with its
 * caret, `layoutOf` draws the top-level blocks, and `page.text()` gives the Markdown. The first
 * group covers the table actions, their notices and Undo, the second the caret beside blocks.
 * Notices are read from the history of the toast library, which the tests share, so they look at
 * the latest one.
 */
import type { Editor } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { type Action, toast } from 'sonner'
import { beforeAll, describe, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { mountEditor } from '../testing/testEditor.tsx'
import { appendRow, TABLE_ACTIONS } from './tableActions.ts'
import { selectLine, tableSelectionInfo } from './tableSelection.ts'

/**
 * Three rows by two columns. The table begins the page, so its position is 0, and "End" offers a
 * place for the caret outside it.
 */
const TABLE = '| a | b |\n| --- | --- |\n| c | d |\n| e | f |\n\nEnd'

/** Returns the cells row by row, with "." for an empty one and "^" before the one that holds the caret. */
function cellsOf({ state }: Editor): string {
  const table = state.doc.firstChild
  if (table?.type.name !== 'table') return 'no table'
  const info = tableSelectionInfo(state)
  // Marks a bare caret only. A selection of cells draws no "^", which is why the result of
  // `clearCells` has none.
  const mark = (row: number, column: number) =>
    info?.mode === 'cursor' && info.top === row && info.left === column ? '^' : ''
  return table.children
    .map((row, y) => row.children.map((cell, x) => mark(y, x) + (cell.textContent || '.')).join(''))
    .join(' ')
}

/**
 * Lines count from 0: row 1 is "cd", and column 1 is "b", "d", "f". `rows` needs `row` to run
 * first, since extending starts from the row selected before, here from 1 to 2.
 */
const select = {
  row: (editor: Editor) => editor.commands.command(selectLine(0, 'row', 1, false)),
  rows: (editor: Editor) => select.row(editor) && editor.commands.command(selectLine(0, 'row', 2, true)),
  column: (editor: Editor) => editor.commands.command(selectLine(0, 'column', 1, false)),
  table: (editor: Editor) => editor.commands.setNodeSelection(0),
}
const lastNotice = () => toast.getHistory().at(-1) as { id: number; title: string; action: Action }

// The notices are compared by their English titles.
beforeAll(() => i18n.changeLanguage('en'))

// With column 1 selected, the rectangle spans all three rows, so `deleteRow` takes the whole
// table. Likewise a selected row spans both columns. For `addColumnAfter` on the table, the new
// column is 2, hence "ab^.".
describe('a table', () => {
  test.each([
    ['row', 'addRowBefore', 'ab ^.. cd ef'],
    ['rows', 'addRowAfter', 'ab cd ef ^..'],
    ['column', 'addColumnBefore', 'a^.b c.d e.f'],
    ['table', 'addColumnAfter', 'ab^. cd. ef.'],
    ['rows', 'clearCells', 'ab .. ..'],
    ['column', 'deleteRow', 'no table'],
    ['row', 'deleteColumn', 'no table'],
  ] as const)('the action on a selected %s changes the right cells: %s', async (selection, action, cells) => {
    const { editor, run } = await mountEditor(TABLE)
    await run(() => select[selection](editor) && TABLE_ACTIONS[action](editor))
    expect(cellsOf(editor)).toBe(cells)
  })

  test.each([
    ['rows', '^ab', 'Row deleted'],
    ['column', '^a c e', 'Column deleted'],
    ['table', 'no table', 'Table deleted'],
  ] as const)(
    'a table loses a selected %s to the Delete key, and Undo takes back only that',
    async (selection, cells, notice) => {
      const page = await mountEditor(TABLE)
      await page.placeCaret('f')
      // Gives the history an earlier step. If Undo took back more than the deletion, this "x"
      // would be lost too.
      await page.type('x')
      await page.run(() => select[selection](page.editor))
      await page.press('Delete')
      expect([cellsOf(page.editor), lastNotice().title]).toEqual([cells, notice])
      // Calls the handler of the notice's button directly, with null in place of a click event.
      await page.run(() => lastNotice().action.onClick(null as never))
      expect(page.text()).toBe(TABLE.replace('f', 'xf'))
    },
  )

  test('the notice of a deletion goes when the user changes the text, since its Undo would take that back', async () => {
    const page = await mountEditor(TABLE)
    const isShown = () => toast.getToasts().some(({ id }) => id === lastNotice().id)
    await page.run(() => select.table(page.editor))
    await page.press('Delete')
    await page.placeCaret('End')
    const { view, state } = page.editor
    // A change kept out of the history must leave the notice standing; the typed "x" below, which
    // enters the history, must close it. `state` is read after `placeCaret`, because a transaction
    // applies only to the state it was made from.
    await page.run(() => view.dispatch(state.tr.insertText('A tool adds this. ').setMeta('addToHistory', false)))
    expect(isShown()).toBe(true)
    await page.type('x')
    expect(isShown()).toBe(false)
  })

  test('the notice of a deletion goes when the user leaves the page, since its Undo would do nothing', async () => {
    const page = await mountEditor(TABLE)
    await page.run(() => select.table(page.editor))
    await page.press('Delete')
    await page.run(() => page.editor.destroy())
    expect(toast.getToasts().some(({ id }) => id === lastNotice().id)).toBe(false)
  })

  test.each(['+ 5', '# 7', '--- ', '[ ] a', '``` a'])(
    'a cell keeps "%s" as it was typed, since its line in the file can hold no block',
    async (typed) => {
      // The text is typed character by character, so an input rule that fires on "# " gets its
      // chance before the "7" arrives.
      const page = await mountEditor('| a |\n| --- |\n| c |')
      await page.placeCaret('c')
      await page.type(typed)
      expect(page.text()).toBe(`| a |\n| --- |\n| ${typed}c |`)
    },
  )

  test('a table drops its selection at Escape; with the caret outside, only "Add row" works', async () => {
    const page = await mountEditor(TABLE)
    await page.run(() => select.column(page.editor))
    await page.press('Escape')
    // The caret goes to the top left cell of the selection, here row 0 of column 1.
    expect(cellsOf(page.editor)).toBe('a^b cd ef')
    await page.placeCaret('End')
    // The filter runs each action and keeps those that report success, so an empty list means that
    // none ran.
    await page.run(() => expect(Object.values(TABLE_ACTIONS).filter((action) => action(page.editor))).toEqual([]))
    await page.run(() => appendRow(page.editor, 0))
    expect(cellsOf(page.editor)).toBe('ab cd ef ^..')
  })
})

describe('the block caret', () => {
  /** Returns the top-level blocks, with "|" for a caret between them and "*" after the one that holds the selection. */
  function layoutOf({ state: { doc, selection } }: Editor): string {
    // For a caret between blocks this is the index of the block behind it, so "|" is put in before
    // that block.
    const at = selection.$from.index(0)
    const blocks = doc.children.map(({ type }) => type.name)
    if (selection instanceof GapCursor) blocks.splice(at, 0, '|')
    else blocks[at] += '*'
    return blocks.join(' ')
  }

  // The caret starts before "one". In the second case it is already above the code after the first
  // ArrowLeft; the other two keys find nothing above and must change nothing.
  test.each([
    [['ArrowUp'], '| codeBlock'],
    [['ArrowLeft', 'ArrowLeft', 'Backspace'], '| codeBlock'],
    [['ArrowUp', 'ArrowDown'], 'codeBlock*'],
    [['ArrowUp', 'Enter'], 'paragraph | codeBlock'],
    [['ArrowUp', 'Enter', 'ArrowUp'], 'paragraph* codeBlock'],
    [['ArrowUp', 'Enter', 'Backspace'], '| codeBlock'],
    [['Enter'], 'paragraph codeBlock*'],
  ])('the caret goes to the right place from the start of code that begins the page: %j', async (keys, layout) => {
    const page = await mountEditor('```\none\ntwo\n```')
    await page.placeCaret('one')
    await page.press(...keys)
    expect(layoutOf(page.editor)).toBe(layout)
  })

  test.each([
    ['Backspace', 'paragraph* mathBlock'],
    ['ArrowRight', 'paragraph mathBlock*'],
  ])('%s deletes neither a text nor a formula when the caret is between them', async (key, layout) => {
    const page = await mountEditor('a\n\n$$\nx\n$$')
    const { view, state } = page.editor
    // The paragraph "a" takes positions 0 to 3, so 3 lies between it and the formula. The empty
    // `changes` below show that the key only moved the selection.
    await page.run(() => view.dispatch(state.tr.setSelection(new GapCursor(state.doc.resolve(3)))))
    await page.press(key)
    expect([layoutOf(page.editor), page.changes]).toEqual([layout, []])
  })

  test("with one Backspace too many, the user's own line does not join the quotation above it", async () => {
    const page = await mountEditor(':::note\na\n:::\n\nb')
    await page.placeCaret('b')
    // The quotation takes positions 0 to 5 and the paragraph opens at 5, so 6 to 7 is the "b".
    // This empties the line but keeps it, and the Backspace is then the one too many.
    await page.run(() => page.editor.commands.deleteRange({ from: 6, to: 7 }))
    await page.press('Backspace')
    expect(layoutOf(page.editor)).toBe('wikiContainer paragraph*')
  })

  test.each([
    ['in the last cell of a table', '| a | b |\n| --- | --- |\n| c | d‸ |'],
    ['on a line of its own below a quotation', ':::note\na\n:::\n\n‸'],
  ])('Control+End, and Enter in the title, put the caret at the end of the page: %s', async (_place, written) => {
    // "‸" marks where the caret must end up. It is not part of the page, and neither is the empty
    // line before it.
    const body = `Start\n\n${written.replace('‸', '').trimEnd()}`
    const controlEnd = new KeyboardEvent('keydown', { key: 'End', ctrlKey: true, bubbles: true })
    const byKey = await mountEditor(body)
    await byKey.run(() => byKey.editor.view.dom.dispatchEvent(controlEnd))
    for (const page of [byKey, await mountEditor(body, { focusEnd: true })]) {
      // The line opened below a quotation is not reported as a change until something is typed on
      // it.
      expect(page.changes).toEqual([])
      await page.type('!')
      expect(page.text()).toBe(`Start\n\n${written.replace('‸', '!')}`)
    }
  })
})
