// A new user's first day, from the first screen to the next start, through every area of the application. Only the
// chat model and the web are stand-ins. The steps build on each other, so the first failure counts.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ChatService, type PreparedAnswer, startChatService } from '@quillmere/core/testing/testChatService.ts'
import { digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type FeedSite, openFeedSite } from '../app/renderer/feeds/testing/feedSite.ts'
import { epub } from '../tools/books.ts'
import { type RunningApplication, startApplication } from './application.ts'
import { lastRequestText } from './assistantWindow.ts'
import { showTopicsHome } from './wikiWindow.ts'

vi.setConfig({ testTimeout: 120_000 })

const PATIENCE = { timeout: 30_000 }
const PHRASE = 'phosphorus sleeps in the mud'
const NOTES = '输出/My notes.md'
const SUMMARY = '输出/Why lakes turn green.md'
/**
 * The component has to run for "9 metres deep" to appear, because its source contains only 4 + 5.
 */
const MODULE = `\`\`\`quillmere-module {"version":1,"title":"Depth","format":"react","layout":"block","width":100}
export default function Depth() { return <p>{4 + 5} metres deep</p> }
\`\`\``

/**
 * Both starts use this folder, so the second one finds what the first has left.
 */
const home = mkdtempSync(join(tmpdir(), 'quillmere-journey-'))
const root = join(home, '知识库')
/**
 * Collects uncaught errors of the page over both starts. The last step that restarts the window
 * expects none.
 */
const errors: string[] = []
let site: FeedSite
let model: ChatService
let app: RunningApplication

/**
 * A missing file reads as empty text, so a poll can begin before the application has created it.
 */
const read = (rel: string) => (existsSync(join(root, rel)) ? readFileSync(join(root, rel), 'utf8') : '')
const expectFile = (rel: string) => expect.poll(() => read(rel), PATIENCE)
/**
 * Several elements may match while only one can be seen, for example in tabs that stay in the
 * page. Hidden ones are dropped first, and then the first of the rest is taken.
 */
const visible = (locator: Locator) => locator.filter({ visible: true }).first()
const button = (name: string | RegExp) => visible(app.page.getByRole('button', { name, exact: true }))
const shown = (words: string) => visible(app.page.getByRole('main').getByText(words))
const editor = () => visible(app.page.locator('.page-text[contenteditable="true"]'))
const panel = () => app.page.locator('[data-assistant-panel]')
const bookText = (words: string) =>
  visible(app.page.locator('[data-embedded-reader] iframe')).contentFrame().getByText(words)
const listingOf = (topic: string) => app.page.getByRole('region', { name: `This topic · ${topic}` })
const git = (...args: string[]) => execFileSync('git', args, { cwd: root, encoding: 'utf8' })
const article = (title: string, sentence: string) =>
  `<html><title>${title}</title><article><p>${`${sentence} `.repeat(30)}</p></article></html>`

async function start(dialogAnswers: unknown[] = []): Promise<void> {
  const env = { QUILLMERE_DEEPSEEK_URL: model.url, VELTO_PHOENIX_URL: '' }
  // The helpers read app when they are called, so after the second start they work on the new
  // window.
  app = await startApplication({ home, env, dialogAnswers })
  app.page.setDefaultTimeout(PATIENCE.timeout)
  app.page.on('pageerror', ({ message }) => errors.push(message))
}

async function choose(menu: string, entry: string | RegExp): Promise<void> {
  await button(menu).click()
  await app.page.getByRole('menuitem', { name: entry }).click()
}

async function openTopic(title: string): Promise<void> {
  const topics = await showTopicsHome(app.page)
  // The selector contains the file name of the topic, so after the renaming it finds the topic
  // under its new title only.
  await topics.locator(`[data-topic-rel="questions/${title}.md"] .folder`).click()
}

/** Asks a question in a new chat. Returns everything that the model was told. */
async function ask(question: string, ...answers: [...PreparedAnswer[], string]): Promise<string> {
  // The answers are given out in order. The type demands plain words at the end, because the wait
  // below needs a text that the panel will show.
  const account = model.openAccount(...answers)
  // Each question gets an account and a key of its own, so its prepared answers can't mix with
  // those of another.
  await app.page.evaluate((key) => window.velto.invoke('set_api_key', { provider: 'deepseek', key }), account.apiKey)
  await app.page.locator('[data-assistant-disc]').click()
  await button('New chat').click()
  await panel().locator('textarea').fill(question)
  await app.page.keyboard.press('Enter')
  await panel()
    .getByText(String(answers.at(-1)))
    .waitFor()
  // The last words can be visible before the answer is finished, so the log must also stop being
  // busy.
  await panel().locator('[role=log][aria-busy=false]').waitFor()
  // The last request repeats the conversation, including what the tools returned, and the tests
  // check those results in it.
  return lastRequestText(account)
}

const call = (tool: string, args: Record<string, unknown>): PreparedAnswer => ({ toolCalls: [[tool, args]] })
const closePanel = () => panel().getByRole('button', { name: 'Close', exact: true }).click()

async function typeAfter(words: string, typed: string): Promise<void> {
  // The click lands near the upper left corner, away from any link further along, and End then
  // moves to the end of that line.
  await editor()
    .getByText(words)
    .click({ position: { x: 4, y: 8 } })
  await app.page.keyboard.press('End')
  await app.page.keyboard.type(typed)
}

beforeAll(async () => {
  ;[site, model] = await Promise.all([openFeedSite(), startChatService()])
  for (const [title, sentence] of Object.entries({
    Reeds: 'Reeds filter what the fields let go.',
    Rain: 'Rain washes the fields into the lake.',
    Ice: 'The gauge showed four degrees all winter.',
  })) {
    site.answers[`/${title}`] = async () => [200, 'text/html', article(title, sentence)]
  }
  mkdirSync(root)
  const book = join(home, 'ponds.epub')
  // The phrase stands on the second page only, so a search has to read past the first.
  const pages = ['<p>A pond is the eye of the earth.</p><p>It needs no fence.</p>', `<p>All winter ${PHRASE}.</p>`]
  writeFileSync(book, epub({ title: 'The Ponds', pages }))
  // The first dialog gets the wiki folder and the second a list with one book, in the order in
  // which the first test opens them.
  await start([root, [book]])
})

afterAll(async () => {
  await app?.stop()
  await site?.close()
  model?.close()
})

test('a wiki folder is chosen, and a book and two articles come in', async () => {
  await button('Later').click()
  await showTopicsHome(app.page)
  await button('Choose wiki folder').click()
  // The application writes this file into the empty folder, which shows that the choice has taken
  // effect.
  await expectFile('CLAUDE.md').not.toBe('')

  await button('Sources').click()
  await button('Import').click()
  await button(/Click to choose files/).click()
  await shown('The Ponds').waitFor()
  for (const title of ['Reeds', 'Rain']) {
    // The dialog of the previous import must be gone before the button is pressed again.
    await app.page.getByRole('dialog').waitFor({ state: 'hidden' })
    await button('Import').click()
    await app.page.getByRole('tab', { name: 'Paste link' }).click()
    await app.page.getByRole('textbox', { name: 'Paste link' }).fill(`${site.origin}/${title}`)
    await button('Import article').click()
    await shown(title).waitFor()
  }
})

test('a topic takes the book and an article', async () => {
  await showTopicsHome(app.page)
  await button('New topic').click()
  await app.page.locator('[role=dialog] input:focus').waitFor()
  // The first newline leads from the title to the question, and the second makes the topic.
  await app.page.keyboard.type('Lakes\nWhy they turn green\n')
  await openTopic('Lakes')
  await button('Add sources').click()
  for (const name of ['The Ponds', 'Reeds']) await app.page.getByRole('checkbox', { name }).click()
  await button('Add').click()
  for (const name of ['The Ponds', 'Reeds']) await listingOf('Lakes').getByText(name).waitFor()
})

test('a passage is cited, the citation leads back to its page, and another is excerpted there', async () => {
  /** While the book is still opening, the page may move under the pointer. */
  const withPassage = (words: string, action: string) =>
    vi.waitFor(async () => {
      // Three clicks mark the whole paragraph. The limit of 3 seconds lets a failed attempt end
      // early, so there is time for more within the 30 seconds.
      await bookText(words).click({ clickCount: 3, timeout: 3000 })
      await button(action).click({ timeout: 3000 })
    }, PATIENCE)

  await choose('New', 'New summary')
  await app.page.getByRole('textbox', { name: 'Summary title' }).fill('My notes')
  await app.page.keyboard.press('Enter')
  await app.page.keyboard.type('Green is a symptom.\nThe cause lies deeper.\n')
  // Each Enter becomes a blank line in the file. Waiting for it here also makes sure that the text
  // is saved before the citation is added.
  await expectFile(NOTES).toContain('\nGreen is a symptom.\n\nThe cause lies deeper.')
  await app.page.keyboard.type('/')
  await app.page.getByRole('menuitem', { name: /^Reference/ }).click()
  await app.page.getByRole('dialog', { name: 'Reference' }).getByRole('combobox').fill('ponds')
  await app.page.keyboard.press('Enter')
  await withPassage('It needs no fence.', 'Cite')
  // The citation must directly follow the last paragraph and hold the whole marked sentence,
  // although the test only clicked into it.
  await expectFile(NOTES).toMatch(/The cause lies deeper\.\n\n:::excerpt\{src=book:.*\nIt needs no fence\.\n:::/)
  await button('Done').click()
  await app.page.locator('[data-embedded-reader]').waitFor({ state: 'detached' })

  await editor()
    .getByRole('button', { name: /The Ponds/ })
    .click()
  // The citation has opened the book at the page it came from, so this paragraph can be marked
  // without turning pages.
  await withPassage('A pond is the eye', 'Excerpt')
  await expectFile('excerpts/The Ponds.md').toContain('A pond is the eye of the earth. [[book:')
})

test('the assistant finds a phrase in the book, files a source and writes a summary with a module', async () => {
  const body = `Because ${PHRASE}, as [[My notes]] suspects.\n\n${MODULE}`
  // The model plays three tool calls and then the closing words. The tools are the real ones, so
  // the article is really moved and the page really written.
  const told = await ask(
    'Why do lakes turn green?',
    call('browse_topics', { action: 'search', query: `"${PHRASE}"` }),
    call('manage_topics', { action: 'move', topic: 'Lakes', items: ['Rain'] }),
    call('edit_page', { action: 'create', kind: '总结', topic: 'Lakes', title: 'Why lakes turn green', body }),
    'It is all in the summary.',
  )
  // The search puts the brackets around its match. The model can have them only from the tool's
  // result, since the book doesn't contain them.
  expect(told).toContain(`All winter 【${PHRASE}】`)
  await panel()
    .getByRole('button', { name: /^Why lakes turn green/ })
    .click()
  await closePanel()
  await app.page.frameLocator('.page-text iframe:visible').getByText('9 metres deep').waitFor()
  // The map is opened to see that the article was filed under the topic, and the second click
  // closes it again.
  await button('Map').click()
  await listingOf('Lakes').getByText('Rain').waitFor()
  await button('Map').click()
})

test("the user keeps one of the assistant's two changes to a page, and undoes the other", async () => {
  const edit = (old_text: string, new_text: string) =>
    call('edit_page', { action: 'edit', title: 'My notes', old_text, new_text })
  await ask('Sharpen my notes', edit('a symptom', 'only a symptom'), edit('lies deeper', 'is unknown'), 'Two changes.')
  await panel()
    .getByRole('button', { name: /^My notes/ })
    .first()
    .click()
  await closePanel()
  const cards = app.page.locator('[data-review-card]:visible')
  await cards.filter({ hasText: 'only' }).getByRole('button', { name: 'Keep' }).click()
  await cards.filter({ hasText: 'unknown' }).getByRole('button', { name: 'Revert' }).click()
  // Matches no card only when both have been decided.
  await cards.waitFor({ state: 'detached' })
  // The file has the change that was kept and the old words where the other was undone.
  await expectFile(NOTES).toContain('Green is only a symptom.\n\nThe cause lies deeper.\n')
})

test('a feed is followed, an item saved, and the briefing written and corrected', async () => {
  // The item links to the Ice article, so saving it adds that article to the sources, where the
  // last start looks for it.
  const entries = [{ title: 'The lake that forgot to freeze', link: `${site.origin}/Ice`, summary: 'No ice.' }]
  await button('All items').click()
  await button('Add feed').click()
  await app.page.locator('[aria-label="Add feed"]:focus').waitFor()
  await app.page.keyboard.type(`${site.publish('/feed', { title: 'Field Notes', entries })}\n`)
  // The pointer is placed on the item first, so that its buttons show.
  await button('The lake that forgot to freeze').hover()
  await button('Save').click()
  await button('Saved to Unsorted').waitFor()

  const listed = await ask('What is new?', call('check_feeds', { action: 'list', status: 'all' }), 'One item.')
  // The tool's result is JSON inside the JSON of the request, so its quotes have a backslash
  // before them. The eight characters name the item in the citations below.
  const item = /"item\\":\s*\\"(\w{8})/.exec(listed)?.[1]
  await closePanel()
  const body = `A warm winter [[feed:${item}]].\n\n## Uncategorized\n\nThis bears on [[Lakes]] [[feed:${item}]].`
  await ask('Write the briefing', call('edit_page', { action: 'create', kind: '速递', body }), 'Written.')
  await panel()
    .getByRole('button', { name: new RegExp(localDate()) })
    .last()
    .click()
  await closePanel()
  await typeAfter('A warm winter', ' I saw it myself.')
  await expectFile(digestRel(localDate())).toContain('I saw it myself.')
})

test('the topic is renamed with all that names it, and the map shows the day', async () => {
  await openTopic('Lakes')
  await choose('Topic actions: Lakes', 'Rename topic')
  await app.page.getByRole('dialog').getByRole('textbox').fill('Shallow lakes')
  await app.page.keyboard.press('Enter')
  await button('Topic actions: Shallow lakes').waitFor()
  // Both pages name their topic in their head, one written by the user and one by the assistant,
  // and both must follow the new title.
  for (const rel of [NOTES, SUMMARY]) await expectFile(rel).toMatch(/topic:.*Shallow lakes/)
  await expectFile('主题介绍.md').toContain('[[Shallow lakes]]：Why they turn green')

  const topics = await showTopicsHome(app.page)
  await topics.getByRole('button', { name: 'Map', exact: true }).click()
  for (const title of ['Shallow lakes', 'My notes', 'Why lakes turn green', 'The Ponds', 'Reeds', 'Rain']) {
    // The map names each entry by kind and title, so one pattern finds topics, summaries and
    // sources.
    await button(new RegExp(`^(Topic|Summary|Source): ${title}$`)).waitFor()
  }
  await topics.getByRole('button', { name: 'Map', exact: true }).click()
})

test('the window is closed in the middle of a sentence, and the next start finds everything', async () => {
  await openTopic('Shallow lakes')
  await app.page.getByRole('tab', { name: 'My notes' }).click()
  await typeAfter('The cause lies deeper.', ' In the mud, I thi')
  // Nothing waits for the file after the typing, so closing has to save and commit the unfinished
  // sentence by itself.
  await app.close()
  // A terminal shows only what needs somebody, and this day went well.
  expect(app.output()).toBe('')
  expect(git('show', `HEAD:${NOTES}`)).toContain('The cause lies deeper. In the mud, I thi')
  // Git ends with an error if the history is damaged, and execFileSync then throws.
  git('fsck', '--strict')

  // This start has no dialog answers, because the folder must be known from the day before.
  await start()
  await openTopic('Shallow lakes')
  await app.page.getByRole('tab', { name: 'My notes' }).click()
  await editor().getByText('In the mud, I thi').waitFor()
  await button('Sources').click()
  for (const title of ['The Ponds', 'Reeds', 'Rain', 'Ice']) await shown(title).waitFor()
  await button('Daily digest').click()
  await editor().getByText('I saw it myself.').waitFor()
  await app.page.locator('[data-assistant-disc]').click()
  await button('Chat history').click()
  await panel().getByText('Why do lakes turn green?').click()
  await panel().getByText('It is all in the summary.').waitFor()
  expect(errors).toEqual([])
})

test('an idle window runs no endless animation', async () => {
  await closePanel()
  // Moves the pointer into the corner, so that it doesn't keep something animated by resting on
  // it.
  await app.page.mouse.move(0, 0)
  // This function runs in the page. Animations that end by themselves don't count, only those that
  // repeat without limit.
  const endless = () =>
    document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === Infinity).length
  await expect.poll(() => app.page.evaluate(endless), PATIENCE).toBe(0)
})
