/*
 * Covers the slash menu, the link suggestions and the switching of list markers. The search is
 * tested directly on filterSlashItems; the rest mounts an editor, types into it, and then reads
 * the document's text or the menu in the DOM. Texts are compared in English, so the language is
 * set first.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { mountEditor } from '../testing/testEditor.tsx'
import { filterSlashItems, SLASH_ITEMS } from './slashItems.ts'

/**
 * "ab" occurs in both titles, at the start of Abacus and at the end of Slab, so one query shows
 * both kinds of match.
 */
const library = { books: [], index: testIndex('concepts/Abacus.md', 'concepts/Slab.md') }
const menuName = () => document.querySelector('[role="menu"]')?.getAttribute('aria-label') ?? null

beforeAll(() => i18n.changeLanguage('en'))

describe('the slash menu', () => {
  // The ids are listed in the expected order. For "or", orderedList leads because "ordered" starts
  // with it; the others merely contain it, as in "separator", "unordered" and "formula", and keep
  // their order in SLASH_ITEMS. "公式块" is longer than the keyword "公式", so it is found through the
  // Chinese title although the interface is English.
  test.each([
    ['bt', ['heading2', 'heading3']],
    ['gs', ['mathBlock']],
    ['公式块', ['mathBlock']],
    ['LIS', ['bulletList', 'orderedList', 'taskList']],
    ['or', ['orderedList', 'horizontalRule', 'bulletList', 'mathBlock']],
  ])('the slash menu finds "%s"', (query, ids) => {
    expect(filterSlashItems(query, 'wiki').map(({ id }) => id)).toEqual(ids)
  })

  test.each([
    ['in an empty line', '', SLASH_ITEMS.length],
    ['after a link', '[[Abacus]]', SLASH_ITEMS.length],
    ['in a numbered list, without modules', '1. [[Abacus]]', SLASH_ITEMS.length - 1],
    ['in a table cell, with only what a cell can hold', '| a |\n| --- |\n| |', 4],
    ['not after a letter', 'and', 0],
    ['not after a bold letter', '**and**', 0],
    ['not in code', '```\n\n```', 0],
  ])('the slash menu opens %s', async (_name, body, count) => {
    const page = await mountEditor(body)
    // Marks are cleared so that the "/" itself is plain; what refuses the menu after "**and**" is
    // the letter before it.
    await page.run(() => page.editor.chain().focus('end').unsetAllMarks().run())
    await page.type('/')
    expect(document.querySelectorAll('[role="menuitem"]')).toHaveLength(count)
  })

  test('the slash menu runs the active item; after Escape it stays closed, and an old "/" opens nothing', async () => {
    const page = await mountEditor('')
    await page.type('/bt')
    // "bt" finds heading2 and heading3. ArrowUp on the first wraps round to the last, hence the
    // "###" in the result.
    await page.press('ArrowUp', 'Enter')
    await page.type('In /usr')
    await page.press('Escape')
    await page.type(' ')
    // "In /usr" fills positions 1 to 8, so this deletes the blank after it. The caret is again
    // right behind "/usr", but the "/" was not typed in this change.
    await page.run(() => page.editor.commands.deleteRange({ from: 8, to: 9 }))
    expect([page.text().trim(), menuName()]).toEqual(['### In /usr', null])
  })

  test('the slash menu opens the picker of sources to cite, and a new formula for editing', async () => {
    const page = await mountEditor('', { library })
    await page.type('/gs')
    await page.press('Enter')
    // The formula's input has the focus at once, without a further click.
    expect(document.activeElement?.tagName).toBe('TEXTAREA')
    await page.run(() => page.editor.commands.setContent('<p></p>'))
    await page.type('/yy')
    await page.press('Enter')
    expect(document.querySelector('[role="dialog"]')?.textContent).toContain('Abacus')
  })

  test('the slash menu hands over to the link suggestions, and the page does not save in between', async () => {
    const onSuggestingChange = vi.fn()
    const page = await mountEditor('', { library, onSuggestingChange })
    await page.type('/lj')
    await page.press('Enter')
    // Picking the item inserts the link trigger as text, which opens the other menu. The last
    // report must be true, since a suggestion is still open at the end.
    expect([menuName(), onSuggestingChange.mock.lastCall]).toEqual(['Insert reference', [true]])
  })
})

describe('the link suggestions', () => {
  test('link suggestions appear at once, mark the query, and replace what was typed', async () => {
    const page = await mountEditor('', { library })
    // Unlike "/", the "[[" also works directly after a letter.
    await page.type('湖[[ab')
    expect([...document.querySelectorAll('[role="menuitem"] mark')].map((mark) => mark.textContent)).toEqual([
      'Ab',
      'ab',
    ])
    // Enter comes in the same moment as the last letter.
    await page.run(() => {
      // The query grows to "aba" and Enter follows within the same run. The result must hold no
      // leftover "a", so the pick has to replace the range as it is after this letter.
      page.editor.commands.insertContent('a')
      page.editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    })
    expect([page.text().trim(), menuName()]).toEqual(['湖[[concepts/Abacus.md|Abacus]]', null])
  })

  test('link suggestions close at "]]", open again at "[[", and leave Enter alone without a match', async () => {
    const onSuggestingChange = vi.fn()
    const page = await mountEditor('', { library, onSuggestingChange })
    // The "/" follows a blank but belongs to the link query, so the slash menu stays shut while
    // the link suggestions are open.
    await page.type('[[a]]和[[no /')
    expect(document.querySelector('[role="menu"]')?.textContent).toContain('No matches')
    await page.press('Enter')
    // Enter splits the paragraph, giving two blocks. The calls are open at "[[", closed at "]]",
    // open at the second "[[", closed after Enter.
    expect([page.editor.state.doc.childCount, onSuggestingChange.mock.calls.flat()]).toEqual([
      2,
      [true, false, true, false],
    ])
  })

  test('link suggestions stay out of code', async () => {
    const page = await mountEditor('```\nif \n```', { library })
    await page.type('[[')
    expect(menuName()).toBeNull()
  })
})

// A switched item leaves its list and joins neighbours of its new kind: between two numbered lists
// all three become one, counted 1 to 3, while the middle of three bullets ends up between two
// separate lists. The plain paragraph is in no list, so the switching rules decline and the
// ordinary list rule applies.
test.each([
  ['the middle of three items', '- a\n- b\n- c', '1. ', '- a\n\n1. b\n\n- c'],
  ['an only item', '1. b', '- ', '- b'],
  ['the first item, with its number', '- b\n- c', '7. ', '7. b\n\n- c'],
  ['an item between two lists of that kind', '1. a\n\n- b\n\n1. c', '1. ', '1. a\n2. b\n3. c'],
  ['a nested item', '- a\n  - b', '1. ', '- a\n  1. b'],
  ['a paragraph, the ordinary way', 'b', '- ', '- b'],
])('a typed list marker puts %s into a list of that kind', async (_name, body, marker, expected) => {
  const page = await mountEditor(body)
  await page.placeCaret('b')
  await page.type(marker)
  expect(page.text()).toBe(expected)
})
