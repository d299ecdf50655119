// The topics home in the real window: the first use, and each layout with real keys and drags.

import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { startApplication } from './application.ts'
import { pageOfTopic, topicFile } from './topicFolder.ts'
import { showTopicsHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 20_000 }
let page: Page

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Matches the end of the path, so a topic in a subfolder such as `questions/old/Moss.md` is found
 * by its title alone.
 */
const cell = (title: string) => page.locator(`[data-topic-rel$="/${title}.md"]`)
const group = (status: string) => page.locator(`[data-status-group="${status}"]`)
const notice = (text: string) => page.locator('[data-sonner-toast][data-removed=false]').filter({ hasText: text })
/**
 * Compares the complete list in the order of the document, so a topic too many or in the wrong
 * place fails as well. `questions/old/Moss.md` counts as `Moss`. It is polled, since the page
 * changes a little after the action.
 */
const expectTitles = (selector: string, titles: string[]) =>
  expect
    .poll(async () => {
      const rels = await page.locator(selector).evaluateAll((cells) => cells.map(({ dataset }) => dataset.topicRel))
      return rels.map((rel) => /([^/]*)\.md$/.exec(rel ?? '')?.[1])
    }, PATIENCE)
    .toEqual(titles)
const expectGroup = (status: string, titles: string[]) =>
  expectTitles(`[data-status-group="${status}"] [data-topic-rel]`, titles)

/** Undo is clicked by an event, since another notice may lie over this one. */
const undo = (text: string) => notice(text).locator('[data-action]').dispatchEvent('click')

/**
 * Acts as an input method for Chinese does, which takes Enter to confirm a word. The field must
 * accept `text` without treating that Enter as its own. This needs the browser's debugging
 * protocol, as ordinary key presses do not compose.
 */
async function pressEnterWhileComposing(text: string): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Input.imeSetComposition', { text: 'hu', selectionStart: 2, selectionEnd: 2 })
  // 229 is the key code browsers report for a key that the input method is handling.
  await devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  await devTools.send('Input.insertText', { text })
  await devTools.detach()
}

test('a new user chooses a folder and makes a first topic, and finds the folder again when it has moved', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-first-'))
  const [root, moved] = [join(home, '知识库'), join(home, 'moved')]
  mkdirSync(root)
  const app = await startApplication({ home, dialogAnswers: [null, root, moved] })
  // Registered right after the start, so the application is stopped even when a later step fails.
  onTestFinished(() => app.stop())
  // The helpers above work on this shared variable. The group of tests below sets it again to its
  // own window.
  page = app.page
  await page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await page.reload()
  await showTopicsHome(page)
  expect(await button('新建主题').isDisabled()).toBe(true)
  // The user cancels the system's dialog the first time.
  await button('选择 wiki 目录').click()
  await button('选择 wiki 目录').click()
  await group('未解答').getByText('暂无').waitFor()

  await button('新建主题').click()
  await page.locator('input[placeholder^="主题名称"]:focus').waitFor()
  await pressEnterWhileComposing('湖水')
  // A slash cannot be part of a file name, so the title is refused further down. The dialog has to
  // stay open with all that was entered, for only the slash is removed before the second attempt.
  await page.keyboard.type('/')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Why green')
  await page.getByRole('radio', { name: '阶段完成' }).check()
  await button('创建').click()
  await notice('标题不能包含').waitFor()
  await page.getByRole('textbox', { name: '主题名称' }).press('End')
  await page.keyboard.press('Backspace')
  // Enter in the title led to the description before, when that was still empty. Now that it is
  // filled in, Enter creates the topic.
  await page.keyboard.press('Enter')
  // The band of finished topics was collapsed, and opens for the new one.
  await expectGroup('已回答', ['湖水'])
  expect(readFileSync(join(root, '主题介绍.md'), 'utf8')).toContain('- [[湖水]]：Why green\n')
  await button('打开：湖水').click()
  await page.getByRole('heading', { level: 1, name: '湖水' }).waitFor()

  await showTopicsHome(page)
  // The folder moves while the application runs, so the path it remembers leads nowhere after the
  // reload. The third answer to the dialog is the new place.
  renameSync(root, moved)
  await page.reload()
  await showTopicsHome(page)
  await button('选择 wiki 目录').click()
  // The folder now has a git history, and nothing tells whose it is.
  await button('使用这个目录').click()
  await expectGroup('已回答', ['湖水'])
})

describe('with topics', () => {
  // The numbers are padded to three digits so that the order by name is also the order by number.
  // 200 topics are far more than a window can show at once.
  const FERNS = Array.from({ length: 200 }, (_, n) => `Fern ${String(n).padStart(3, '0')}`)
  const errors: string[] = []
  let wiki: WikiWindow

  beforeAll(async () => {
    // `topic_id` is the old group of a source. `ice`, `breeze` and `loose` are in no topic file,
    // which makes three unsorted sources; Lakes also lists `deleted`, which has no row at all.
    const book = (id: string, topic_id: string | null) => ({ id, title: id, file_path: id, created_at: 1, topic_id })
    wiki = await startWithWiki({
      files: {
        ...topicFile('Lakes', ['walden', 'both', 'deleted']),
        ...topicFile('Rivers', ['both']),
        'questions/Birds.md': '',
        'questions/old/Moss.md': '',
        'questions/Damaged.tiptap.json': '{"format',
        '输出/Mud.md': pageOfTopic('Lakes', 'Mud remembers [[Birds]].'),
        ...Object.fromEntries(FERNS.map((title) => [`questions/${title}.md`, '---\nstatus: 已回答\n---\n'])),
      },
      rows: {
        topics: [
          { id: 'group', name: 'Ice/Snow', created_at: 1, updated_at: 1 },
          { id: 'other group', name: 'Wind', created_at: 0, updated_at: 0 },
        ],
        books: [
          book('walden', null),
          book('both', null),
          book('ice', 'group'),
          book('breeze', 'other group'),
          book('loose', null),
        ],
      },
    })
    page = wiki.app.page
    page.on('pageerror', ({ message }) => errors.push(message))
    await page.setViewportSize({ width: 1280, height: 900 })
  })
  afterAll(() => wiki.app.stop())

  // Leaves the topics home before changing the stored layout, so that the home reads it when it is
  // shown again. It then waits for Birds, so a test has to leave a topic of that name for the next
  // one.
  async function show(layout: string): Promise<void> {
    await button('Overview').click()
    await page.evaluate(
      (layout) => localStorage.setItem('velto.topicsDisplay', `{"layout":"${layout}","sort":"name"}`),
      layout,
    )
    await showTopicsHome(page)
    await cell('Birds').waitFor()
  }
  // The hook does nothing before a test. It returns the function that Vitest runs afterwards,
  // which checks the errors and empties the list.
  beforeEach(() => () => expect(errors.splice(0)).toEqual([]))

  test('old groups are offered until each is a topic or the user declines; a damaged topic is named', async () => {
    await show('folder')
    await page.getByText("1 topic isn't listed because its file couldn't be read: Damaged").waitFor()
    const groups = page.getByRole('dialog').getByRole('checkbox')
    await button('Choose groups to convert').click()
    await groups.nth(1).uncheck()
    await button('Convert to “To research” topics').click()
    // The slash in the group "Ice/Snow" has become a space in the title of the topic. "Wind" was
    // unchecked and is missing here.
    await expectGroup('未解答', ['Birds', 'Ice Snow', 'Moss'])
    await groups.first().waitFor({ state: 'detached' })
    await button('Choose groups to convert').click()
    await page.getByRole('dialog').getByText('Wind').waitFor()
    expect(await groups.count()).toBe(1)
    await page.keyboard.press('Escape')

    // Of the unsorted sources, `ice` went into the new topic, while `breeze` and `loose` remain.
    // Undo removes the topic, after which its group is offered again.
    await undo('Created 1 “To research” topic. Unsorted sources went from 3 to 2')
    await expectGroup('未解答', ['Birds', 'Moss'])
    await button('Choose groups to convert').click()
    await page.getByRole('dialog').getByText('Ice/Snow').waitFor()
    await page.keyboard.press('Escape')
    await button('Not now').click()
    await page.getByRole('region', { name: 'Old groups' }).waitFor({ state: 'detached' })
  })

  test('a selection can span several bands, and is deleted and restored together', async () => {
    await show('folder')
    await button('Open: Lakes').click({ modifiers: ['Control'] })
    // The range from Lakes to Birds crosses from one band into the next and takes in Rivers, which
    // lies between. The click on the name of Rivers then drops it from the selection.
    await button('Open: Birds').click({ modifiers: ['Shift'] })
    await button('Rename: Rivers').click()
    await expectTitles('[data-topic-rel][data-selected]', ['Lakes', 'Birds'])

    // Lakes has one summary, Mud, and two sources that exist: `walden` and `both`. Since `both` is
    // in Rivers too, only one source goes back to the unsorted ones.
    await button('Delete').click()
    await page
      .getByRole('alertdialog')
      .getByText(/^1 summary.*Their 2 sources.* 1 of them will go back/)
      .waitFor()
    // Escape closes the question and must not clear the selection behind it, which the second
    // Delete still needs.
    await page.keyboard.press('Escape')
    await page.getByRole('alertdialog').waitFor({ state: 'detached' })
    await button('Delete').click()
    await button('Delete topic').click()
    await expectTitles('[data-topic-rel]', ['Rivers', 'Moss'])
    await undo('Deleted 2 topics')
    await expectTitles('[data-topic-rel]', ['Lakes', 'Rivers', 'Birds', 'Moss'])
    expect(wiki.read('输出/Mud.md')).toContain('Mud remembers')

    await page.getByRole('checkbox', { name: 'Select group' }).first().click()
    await expectTitles('[data-topic-rel][data-selected]', ['Lakes', 'Rivers'])
    await page.keyboard.press('Escape')
    await expectTitles('[data-topic-rel][data-selected]', [])
  })

  test("the selection bar stays clear of the assistant, whose panel's Escape keeps the selection", async () => {
    // Sets the size back even when the test fails, as later tests share the window.
    onTestFinished(() => page.setViewportSize({ width: 1280, height: 900 }))
    await show('folder')
    await button('Open: Lakes').click({ modifiers: ['Control'] })
    await page.setViewportSize({ width: 800, height: 600 })
    const [disc, panel] = [page.locator('[data-assistant-disc]'), page.locator('[data-assistant-panel]')]
    const barEnd = () => page.getByRole('toolbar').evaluate((bar) => bar.getBoundingClientRect().right)
    // Should the disc have no box, the limit becomes 0 and the check fails instead of passing
    // unnoticed.
    await expect.poll(barEnd, PATIENCE).toBeLessThan((await disc.boundingBox())?.x ?? 0)

    await disc.click()
    // Puts the focus in the panel but outside its text field. Escape then closes the panel and
    // leaves the selection alone.
    await panel.getByRole('heading').click()
    await page.keyboard.press('Escape')
    await panel.waitFor({ state: 'detached' })
    await expectTitles('[data-topic-rel][data-selected]', ['Lakes'])
    await disc.click()
    // The panel is open again, but the focus is no longer in it, so this Escape belongs to the
    // topics and clears the selection.
    await panel.locator('textarea:focus').blur()
    await page.keyboard.press('Escape')
    await expectTitles('[data-topic-rel][data-selected]', [])
    await button('Hide the assistant').click()
  })

  test('a topic is renamed from its menu by keys alone, and a title that is taken is refused', async () => {
    await show('folder')
    await button('Rename: Birds').focus()
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
    await page.getByRole('menuitem', { name: 'Rename' }).press('Enter')
    // Keys typed while the menu is closing could go to the menu instead of the field with the
    // title.
    await page.getByRole('menu').first().waitFor({ state: 'detached' })
    await page.keyboard.type('Moss')
    await page.keyboard.press('Enter')
    await page.getByRole('alert').getByText('A topic named “Moss” already exists').waitFor()
    // "Moss" is still in the field after the refusal, and the composed sign is added to it. If the
    // Enter of the input method were taken as the field's own, the topic would be renamed before
    // "#1" is typed.
    await pressEnterWhileComposing('湖')
    await page.keyboard.type('#1')
    await page.keyboard.press('Enter')
    await expectGroup('未解答', ['Moss', 'Moss湖#1'])
    // The link in Mud was `[[Birds]]`, so the rename has to change the pages that refer to the
    // topic as well.
    expect(wiki.read('输出/Mud.md')).toContain('[[Moss湖#1]]')
    // The topic "Birds" was the first of its group, and "Moss" is now.
    await button('Open: Moss湖#1').and(page.locator(':focus')).waitFor()

    // A click beside the field keeps the name, and does not open the topic.
    await button('Rename: Moss湖#1').click()
    await page.keyboard.type('Birds')
    await button('Open: Moss湖#1').click()
    await expectGroup('未解答', ['Birds', 'Moss'])
    expect(existsSync(join(wiki.root, 'questions/Birds.md'))).toBe(true)
  })

  test('in the list, Enter opens the topic that was just renamed', async () => {
    await show('list')
    // Sorted by name, the 200 ferns lie between Birds and Zinnias, so each rename sends the row to
    // the other end of the list. The focus must follow it there. The second rename restores the
    // name that later tests need.
    for (const [from, to] of [
      ['Birds', 'Zinnias'],
      ['Zinnias', 'Birds'],
    ] as const) {
      await button(`Rename: ${from}`).press('Enter')
      await page.keyboard.type(to)
      await page.keyboard.press('Enter')
      await button(`Open: ${to}`).and(page.locator(':focus')).waitFor()
    }
    await page.keyboard.press('Enter')
    await page.getByRole('heading', { level: 1, name: 'Birds' }).waitFor()
  })

  test('cards can be dragged to other columns, also a collapsed one, and to the sidebar, which pins them', async () => {
    await show('board')
    await cell('Moss').click({ modifiers: ['Control'] })
    // With a selection present, a plain click adds the card instead of opening its topic.
    await cell('Lakes').click()
    // Birds is not part of the selection, so it is moved alone and the two selected cards stay
    // selected. Dragging Lakes, which is selected, takes Moss along.
    await cell('Birds').dragTo(group('部分回答'))
    await notice('“Birds” set to In progress').waitFor()
    await expectTitles('[data-topic-rel][data-selected]', ['Moss', 'Lakes'])

    await cell('Lakes').dragTo(group('已回答'))
    await expectGroup('已回答', [...FERNS, 'Lakes', 'Moss'])
    await undo('Selected topics set to Done for now')
    await undo('“Birds” set to In progress')
    await expectGroup('未解答', ['Birds', 'Moss'])
    await expectGroup('部分回答', ['Lakes', 'Rivers'])

    await cell('Moss').dragTo(button('Rivers'))
    await cell('Moss').getByRole('img', { name: 'Pinned to sidebar', includeHidden: true }).waitFor()
    await cell('Lakes').press('Enter')
    await page.getByRole('heading', { level: 1, name: 'Lakes' }).waitFor()
  })

  test('the list draws only the rows in sight, filters by status, and searches', async () => {
    await show('list')
    await button('Rename: Fern 000').waitFor()
    // Rows without content are not counted. There are 204 topics, of which fewer than 40 may be
    // drawn.
    expect(await page.locator('tbody tr:not(:empty)').count()).toBeLessThan(40)
    await cell('Rivers').scrollIntoViewIfNeeded()
    await button('Status: Rivers').click()
    await page.getByRole('menuitemradio', { name: 'To research' }).click()
    await notice('“Rivers” set to To research').waitFor()

    await button('Status').click()
    await page.getByRole('menuitemcheckbox', { name: 'Done for now' }).click()
    await page.keyboard.press('Escape')
    // Takes only the topics that pass the filter: the four that are not done, and none of the
    // ferns hidden by it.
    await page.getByRole('checkbox', { name: 'Select all' }).click()
    await expectTitles('[data-topic-rel][data-selected]', ['Birds', 'Lakes', 'Moss', 'Rivers'])
    await page.getByRole('searchbox').fill('fern 19')
    await button('Show all').click()
    // The search ignores case and matches "Fern 190" to "Fern 199", the last ten. They appear only
    // after "Show all" has lifted the filter by status, and the topics selected earlier are left
    // out of the comparison.
    await expectTitles('[data-topic-rel]:not([data-selected])', FERNS.slice(190))
    await cell('Fern 195').getByText('Today').click()
    await page.getByRole('heading', { level: 1, name: 'Fern 195' }).waitFor()
  })
})
