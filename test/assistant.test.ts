// The assistant's panel in the real window, with the real host behind it. Only the model's answers are prepared.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ModelMessage, REFUSALS } from '@quillmere/core/testing/testChatService.ts'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pdf } from '../tools/pdfs.ts'
import { type AssistantWindow, lastRequestText, startWithAssistant } from './assistantWindow.ts'
import { changedPages } from './reviewedPages.ts'
import { pageOfTopic, topicFile } from './topicFolder.ts'

/**
 * Polling gives up after one second by default, which is too short for a turn that passes through
 * the real host.
 */
const PATIENCE = { timeout: 30_000 }
/**
 * An answer that waits for this promise shows its content but does not finish, so its turn lasts
 * until the test stops it, reloads the page or kills the process.
 */
const NEVER = new Promise(() => {})
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const lines = (name: string, count: number) => Array.from({ length: count }, (_, n) => `${name} ${n}.`).join('\n\n')

/**
 * All tests share this one window and run in order. Text left in the composer reaches the next
 * test, which is why some tests empty it.
 */
let chat: AssistantWindow

/**
 * A function, because the window does not exist until beforeAll has run.
 */
const page = () => chat.app.page
const button = (name: string | RegExp, within: Locator = chat.panel) =>
  within.getByRole('button', { name, exact: true })
/**
 * The whole page is searched, not the panel, because these buttons matter while the panel is
 * closed.
 */
const pill = (text: string) => page().locator('button[data-tone]', { hasText: text })
/**
 * Part of a text is enough for a match, but two matches are an error, so the words have to be
 * unique in the transcript.
 */
const shown = (text: string) => chat.transcript.getByText(text).waitFor()
/**
 * The whole transcript is compared, so a surplus or repeated line fails just as a missing one
 * does. Runs of line breaks count as one.
 */
const expectLines = (...expected: string[]) =>
  expect.poll(async () => (await chat.transcript.innerText()).split(/\n+/), PATIENCE).toEqual(expected)

const expectUnsent = (text: string) => expect.poll(() => chat.composer.inputValue(), PATIENCE).toBe(text)

async function enterKey(key: string): Promise<void> {
  await chat.panel.getByLabel('DeepSeek API Key', { exact: true }).fill(key)
  await page().keyboard.press('Enter')
}

/**
 * The file dialog is answered by the prepared answers in beforeAll. Waiting for the size keeps a
 * message from being sent before its file is attached.
 */
async function attachSurvey(): Promise<void> {
  await button('Add').click()
  await page().getByRole('menuitem', { name: 'Upload files or photos' }).click()
  await chat.panel.getByText('PDF · 1 KB').waitFor()
}

beforeAll(async () => {
  const survey = join(mkdtempSync(join(tmpdir(), 'quillmere-attach-')), 'Survey.pdf')
  writeFileSync(survey, pdf([{ lines: ['The lake is nine metres deep.'] }]))
  // The user has edited this page before, so a change of it is shown for review, with the old words among the new.
  const mud = pageOfTopic('Lakes', `Mud remembers.\n\n${lines('Layer', 60)}\n\nIt keeps iron for decades.`)
  // The 60 layers between the first and the last paragraph push the sentence about iron far down,
  // so the card has to scroll to reach it.
  const edited = changedPages({ '输出/Mud.md': [mud, mud] })
  // The dialog answers line up with the order of the tests: a file attached, a chat deleted, a
  // file attached, a chat deleted. Moving or adding a test that opens a dialog means changing this
  // list. The setting lets the model ask for commands at all.
  chat = await startWithAssistant({
    files: {
      ...topicFile('Lakes'),
      ...edited.files,
      '输出/Heron.md': pageOfTopic('Lakes', 'The heron stands still.\n\nThen it waits.'),
    },
    rows: { ...edited.rows, settings: [{ key: 'agent_allow_bash', value: 'true' }] },
    dialogAnswers: [[survey], true, [survey], true],
  })
})
afterAll(() => chat.stop())

test('the first message waits for an API key, and is sent again with its file after a wrong key', async () => {
  // This test opens the account itself, since the key has to be missing at first. It must stay the
  // first one, before any key is stored.
  const account = chat.service.openAccount('Nine metres.')
  await chat.disc.click()
  await attachSurvey()
  await chat.say('How deep?')
  await shown('Add your DeepSeek API key')
  await enterKey('sk-wrong')
  await shown("That DeepSeek API key didn't work")
  // The message is not typed again: the right key alone has to send it.
  await enterKey(account.apiKey)
  await expectLines('Survey.pdf', 'How deep?', 'Nine metres.')
  // The global match lists every occurrence in order, so the two failed attempts may leave no
  // second copy of the question or the file.
  expect(lastRequestText(account).match(/How deep\?|Survey\.pdf\.txt/g)).toEqual(['How deep?', 'Survey.pdf.txt'])
})

test('the answer about a passage shows its steps, and the card of the changed page leads to the change', async () => {
  const edit = {
    action: 'edit',
    title: 'Mud',
    old_text: 'It keeps iron for decades.',
    new_text: 'It keeps **phosphorus** for decades.',
  }
  // The first step reads a page that does not exist. The turn has to go on after the failure and
  // show it among the steps.
  const account = await chat.beginChat(
    { reasoning: 'Look first.', toolCalls: [['read', { path: 'Missing.md' }]] },
    { toolCalls: [['edit_page', edit]] },
    'I added a line.',
  )
  await chat.disc.click()
  await chat.open('Mud')
  await page().getByText('Mud remembers.').click({ clickCount: 3 })
  await page().getByRole('button', { name: 'Ask AI' }).click()
  await chat.panel.getByRole('group', { name: 'Quoted text' }).waitFor()
  // Nothing clicks into the composer first, so these keys arrive only if "Ask AI" has moved the
  // focus there.
  await page().keyboard.type('Why?')
  await page().keyboard.press('Enter')
  await expectLines(
    ...['Mud remembers.', 'Why?', 'Thoughts', "Couldn't read a file · Missing.md", 'edit a page · Mud'],
    ...['I added a line.', 'Mud', 'Edited · Summary'],
  )
  expect(lastRequestText(account)).toMatch(/<quote>.*Mud remembers\..*输出\/Mud\.md/)
  expect(chat.read('输出/Mud.md')).toContain('Mud remembers.')

  // Leaving the page first means that the card has to open it again, not merely scroll.
  await page().getByRole('button', { name: 'Overview' }).click()
  await button(/^Mud Edited/).click()
  // The flash is brief, so all three conditions are tested together inside the page. Separate
  // calls could find it already over.
  await page().waitForFunction(() =>
    [...document.querySelectorAll('main p')].some((passage) => {
      const flashes = passage.getAnimations().some(({ id }) => id === 'cite-flash')
      const isInSight = passage.getBoundingClientRect().bottom < innerHeight
      // The old word stands directly before the new one, because the change is shown for review.
      return flashes && isInSight && /^It keeps iron\s*phosphorus/.test(passage.textContent)
    }),
  )
})

test('what the user writes while the assistant thinks, or between two messages, stays in the page that it rewrites', async () => {
  // This gate holds the rewrite back until the user's words are in the file.
  const hasTyped = Promise.withResolvers<void>()
  const rewrite = (new_text: string): ModelMessage['toolCalls'] => [
    ['edit_page', { action: 'edit', title: 'Heron', rewrite: true, new_text }],
  ]
  const read: ModelMessage['toolCalls'] = [['read', { path: `${chat.root}/输出/Heron.md`, offset: 1, limit: 2000 }]]
  // The first three replies serve "Polish this page", the other four "Shorter". In the second turn
  // the rewrite is attempted without a fresh read, is refused, and succeeds after reading.
  const account = await chat.beginChat(
    { toolCalls: read },
    {
      content: 'Thinking.',
      answerAfter: hasTyped.promise,
      toolCalls: rewrite('A heron stands still.\n\nThen it waits.'),
    },
    'Polished.',
    { toolCalls: rewrite('A heron waits.') },
    { toolCalls: read },
    { toolCalls: rewrite('A heron waits, and eats.') },
    'Shortened.',
  )
  // Waiting for the words in the file, not just on the screen, makes sure that the assistant's
  // next edit meets them on disk. The line break at the start of the first text begins a new
  // paragraph.
  const typeAtEnd = async (words: string) => {
    await page().locator('.page-text:visible').getByText('it waits').click()
    await page().keyboard.press('Control+End')
    await page().keyboard.type(words)
    await expect.poll(() => chat.read('输出/Heron.md'), PATIENCE).toContain(words)
  }
  await chat.open('Heron')
  await chat.say('Polish this page')
  await shown('Thinking.')
  await typeAtEnd('\nIt eats frogs.')
  hasTyped.resolve()
  await shown('Polished.')
  // Both changes survive: the model's new first sentence, and the paragraph that its rewrite knew
  // nothing about.
  expect(chat.read('输出/Heron.md')).toBe(
    pageOfTopic('Lakes', 'A heron stands still.\n\nThen it waits.\n\nIt eats frogs.'),
  )

  await typeAtEnd(' And mice.')
  await chat.ask('Shorter')
  // Seven replies mean seven requests, so the third from the end is the fifth. It carries the
  // result of the fourth reply, the rewrite that was turned down.
  expect(JSON.stringify(account.requests.at(-3))).toContain('you have not read that version')
  // The user's additions are gone here, and rightly: the model had read them before it replaced
  // the page.
  expect(chat.read('输出/Heron.md')).toBe(pageOfTopic('Lakes', 'A heron waits, and eats.'))
})

test('a command is shown whole and waits for "Allow"; the closed panel tells when it waits or is done', async () => {
  // Sixty line breaks push the second half of the command far below the first, where a user could
  // overlook it.
  const gap = '\n'.repeat(60)
  const ending = Promise.withResolvers<void>()
  await chat.beginChat(
    { toolCalls: [['bash', { command: `touch refused\u202e${gap}echo one` }]] },
    { toolCalls: [['bash', { command: 'touch allowed' }]] },
    { content: 'Done.', answerAfter: ending.promise },
  )
  await chat.say('Tidy up')
  await page().keyboard.press('Escape')
  await pill('Needs your OK on a command').click()
  // The character that reverses the direction of text appears as a visible escape, so the command
  // cannot look like a different one.
  expect(await chat.panel.locator('pre').innerText()).toBe(`touch refused\\u{202e}${gap}echo one`)
  const topOf = async (shown: Locator) => (await shown.boundingBox())?.y ?? 0
  // A larger y is further down. The beginning of the tall command has to lie below the panel's
  // upper edge, not be scrolled out above it.
  await expect.poll(() => topOf(chat.panel.locator('pre')), PATIENCE).toBeGreaterThan(await topOf(chat.panel))
  await button('Deny').click()
  // The next request replaces the refused one. Waiting for its text ensures that "Allow" is meant
  // for the second command.
  await chat.panel.locator('pre', { hasText: 'touch allowed' }).waitFor()
  await button('Allow').click()
  await button('Close').click()
  await pill('Writing the answer…').waitFor()
  ending.resolve()
  await pill('Answer ready').click()
  // The refused name includes the invisible character, as the shell would have created it. Without
  // it the check would pass even if the command had run.
  expect(['refused\u202e', 'allowed'].map((name) => existsSync(join(chat.root, name)))).toEqual([false, true])
  await button('Close').click()
  // An answer that has been seen is not announced again when the panel closes a second time.
  expect(await pill('Answer ready').count()).toBe(0)
})

test('questions are answered one by one, also with the panel closed in between', async () => {
  const questions = [
    { question: 'Which lake?', options: ['Tai', 'Erie'] },
    { question: 'Which seasons?', options: ['Spring', 'Summer', 'Winter'], multiple: true },
    { question: 'Anything else?' },
  ]
  const account = await chat.beginChat({ toolCalls: [['ask_user', { questions }]] }, 'Noted.')
  await chat.say('Plan a survey')
  await chat.panel.getByRole('radio', { name: 'Tai' }).click()
  // Choosing an option moves on to the next question by itself, so going back is needed to see
  // that "Tai" was kept.
  await button('Back').click()
  await chat.panel.getByRole('radio', { name: 'Tai', checked: true }).waitFor()
  await chat.panel.getByRole('radio', { name: 'Erie' }).click()
  // The boxes are ticked against the order of the options. The answer below keeps the order of
  // ticking, with the user's own words last.
  for (const name of ['Winter', 'Spring']) await chat.panel.getByRole('checkbox', { name }).click()
  await chat.panel.getByPlaceholder('Write your own…').fill('The thaw')
  await page().keyboard.press('Escape')
  await pill('Has a few questions for you').click()
  await button('Next').click()
  await button('Skip').click()
  await shown('Noted.')
  // The answers are JSON inside JSON. Removing the backslashes spares the pattern the nested
  // quoting; the skipped question arrives as null.
  expect(lastRequestText(account).replaceAll('\\', '')).toMatch(/"Erie".*\["Winter","Spring","The thaw"\].*null/)
  await button('Asked you a few questions').click()
  await shown('→ Winter、Spring、The thaw')
})

test('the view follows an answer until the user scrolls up; Stop ends it, and the chat goes on', async () => {
  // With 3000 lines at a slow pace, text is still arriving throughout the scrolling, and only
  // "Stop" ends the answer.
  await chat.beginChat({ content: lines('Line', 3000), pauseMs: 20, answerAfter: NEVER }, 'Shorter, then.')
  const viewport = chat.panel.getByRole('region')
  await chat.say('Tell me all')
  await shown('Line 40.')
  // The view scrolls up by a few pixels, as a touchpad does in one frame.
  const top = await viewport.evaluate((element) => {
    // Scrolling and reading back happen in one call, so no new line can move the view in between.
    element.scrollTop -= 10
    return element.scrollTop
  })
  await button('Jump to latest').waitFor()
  // A hundred more lines have to arrive before the position is compared, or an unchanged value
  // would prove nothing.
  await shown('Line 140.')
  expect(await viewport.evaluate(({ scrollTop }) => scrollTop)).toBe(top)
  await button('Stop').click()
  await shown('Stopped')
  await chat.ask('Less')
  await shown('Shorter, then.')
  expect(await button('Jump to latest').count()).toBe(0)
})

test('a double click sends without stopping, and allows one command, not the next one too', async () => {
  await chat.beginChat({ toolCalls: ['touch first', 'touch second'].map((command) => ['bash', { command }]) }, 'Done.')
  // The second press waits until another button has taken the first one's place, then counts as
  // the second half of a double click. An ordinary dblclick could finish before the replacement is
  // drawn.
  async function clickTwice(first: Locator, inItsPlace: Locator): Promise<void> {
    await first.click()
    await inItsPlace.hover()
    await page().mouse.down({ clickCount: 2 })
    await page().mouse.up({ clickCount: 2 })
  }
  await chat.composer.fill('Tidy up')
  await clickTwice(button('Send'), button('Stop'))
  // Both commands come from one reply, so the second "Allow" appears at once where the first one
  // was.
  await clickTwice(button('Allow'), button('Allow', chat.panel.getByRole('group').filter({ hasText: 'touch second' })))
  await button('Deny').click()
  await shown('Done.')
  expect(['first', 'second'].map((name) => existsSync(join(chat.root, name)))).toEqual([true, false])
})

test('a message that had not reached the model before Stop or a reload is back in the composer', async () => {
  const hangUp = Promise.withResolvers<void>()
  // The second reply is written by hand and left open. Its close event tells when the application
  // has dropped the connection.
  await chat.beginChat({ content: 'Looking.', answerAfter: NEVER }, (response) => {
    response.writeHead(200).write('data: {"choices":[{"delta":{"content":"Still looking."}}]}\n\n')
    response.on('close', hangUp.resolve)
  })
  await chat.say('List the pages')
  await shown('Looking.')
  await chat.say('And the topics')
  await button('Stop').click()
  await expectLines('List the pages', 'Looking.', 'Stopped')
  // The returned message is sent with Enter alone, which also shows that the composer has the
  // focus.
  await page().keyboard.press('Enter')
  await expectLines('List the pages', 'Looking.', 'Stopped', 'And the topics', 'Still looking.')

  await chat.say('And the feeds')
  // A reload does not wait for the page's last writes.
  const stored = () => page().evaluate(() => window.velto.db.select('SELECT value FROM settings'))
  // The unsent message is kept in the settings table. Reloading before it arrives there would lose
  // it.
  await expect.poll(stored, PATIENCE).toContainEqual({ value: 'And the feeds' })
  await page().reload()
  // The closed connection shows that the interrupted turn has let go of the model before the panel
  // is opened again.
  await hangUp.promise
  await chat.disc.click()
  await expectUnsent('And the feeds')
})

test('what the user has written into the questions of the assistant is back in the composer after Stop', async () => {
  const questions = [{ question: 'Which lake?', options: ['Tai', 'Erie'] }, { question: 'Why?' }, { question: 'When?' }]
  await chat.beginChat({ toolCalls: [['ask_user', { questions }]] })
  // The test before leaves "And the feeds" in the composer.
  await chat.composer.fill('')
  await chat.say('Plan a survey')
  await chat.panel.getByRole('radio', { name: 'Tai' }).click()
  const ownAnswer = chat.panel.getByPlaceholder('Write your own…')
  await ownAnswer.fill('It is deep')
  await ownAnswer.press('Enter')
  await ownAnswer.fill('In spring')
  await button('Stop').click()
  // Submitted and unsubmitted words both return, separated by a blank line. The chosen option
  // "Tai" does not, as the user did not write it.
  await expectUnsent('It is deep\n\nIn spring')
  await chat.composer.fill('')
})

test('each question keeps its own words, a double click answers one, and words in no answer go to the composer', async () => {
  const questions = [{ question: 'Which lake?', options: ['Tai', 'Erie'] }, { question: 'Why?' }, { question: 'When?' }]
  const account = await chat.beginChat({ toolCalls: [['ask_user', { questions }]] }, 'Noted.')
  await chat.say('Plan a survey')
  const ownAnswer = chat.panel.getByPlaceholder('Write your own…')
  await ownAnswer.fill('The deep one')
  await chat.panel.getByRole('radio', { name: 'Erie' }).click()
  await ownAnswer.fill('It is calm')
  // A second step back would do nothing at the first question, so the double click on "Next" below
  // is the stricter half: it must stop at the second question, not the third.
  await button('Back').dblclick()
  expect(await ownAnswer.inputValue()).toBe('The deep one')
  await button('Next').dblclick()
  expect(await ownAnswer.inputValue()).toBe('It is calm')
  await button('Back').click()
  await ownAnswer.focus()
  // Pressing without releasing repeats the key, as holding it down does. Only the first press may
  // answer; the repeats must not submit the second question.
  for (const _repeat of [1, 2, 3]) await page().keyboard.down('Enter')
  await page().keyboard.up('Enter')
  expect(await ownAnswer.inputValue()).toBe('It is calm')
  await ownAnswer.press('Enter')
  await ownAnswer.fill('In spring')
  // Skipping sends null for the third question, and the words typed there move to the composer
  // instead of being lost.
  await button('Skip').click()
  await shown('Noted.')
  // The first answer is "The deep one" although "Erie" was chosen earlier, because the words were
  // submitted last.
  expect(lastRequestText(account).replaceAll('\\', '')).toMatch(/"The deep one".*"It is calm".*null/)
  await expectUnsent('In spring')
  await chat.composer.fill('')
})

test('the model reads a message that is sent during its turn after the current step', async () => {
  const step = Promise.withResolvers<void>()
  const account = await chat.beginChat(
    { content: 'Looking.', answerAfter: step.promise, toolCalls: [['ls', {}]] },
    'Both.',
  )
  await chat.say('List the pages')
  await shown('Looking.')
  await chat.say('And the topics')
  await shown('And the topics')
  // The first reply is released only once the second message is in the transcript, so that message
  // certainly came during the turn.
  step.resolve()
  await shown('Both.')
  await chat.untilIdle()
  // Both messages stand in one request, in order: the second was added to the running turn.
  expect(lastRequestText(account)).toMatch(/List the pages.*And the topics/)
})

test('scrolling up loads the earlier turns of a long chat, and moves nothing that is in sight', async () => {
  await chat.beginChat(lines('Noted', 10))
  for (let turn = 1; turn <= 12; turn++) await chat.ask(`Note ${turn}.`)
  // The digit in the pattern keeps out the answers, which begin with "Noted". The handle holds on
  // to this very element; a locator would find an earlier message once more turns are loaded.
  const first = await chat.transcript
    .getByText(/^Note \d/)
    .first()
    .elementHandle()
  // The position is measured in the same call that scrolls to the top, before the earlier turns
  // can be inserted above.
  const top = await chat.panel.getByRole('region').evaluate((viewport, message) => {
    viewport.scrollTop = 0
    return message?.getBoundingClientRect().top
  }, first)
  await shown('Note 5.')
  expect((await first?.boundingBox())?.y).toBe(top)
})

test('a reopened chat shows failures as the live one did, and a broken-off answer only once', async () => {
  const half = { content: 'Ice fl', endsWithoutReason: true }
  const closed = Promise.withResolvers<void>()
  // The replies map to four messages: reasoning without an answer; two broken-off attempts and a
  // full one; an answer cut off for its length; and a failed deletion followed by words that never
  // end.
  await chat.beginChat(
    { reasoning: 'Hm.', answerAfter: closed.promise },
    ...[half, half, 'Ice floats.'],
    { content: 'It is', finishReason: 'length' },
    { toolCalls: [['edit_page', { action: 'delete', titles: ['Reed', 'Moss'] }]] },
    { content: 'Neither', answerAfter: NEVER },
  )
  await chat.say('Why is that?')
  await button('Close').click()
  // The empty reply ends only after the panel is closed, so the failure has to be announced
  // outside it.
  closed.resolve()
  await pill("Didn't finish, take a look").click()
  for (const message of ['Then how?', 'Go on']) await chat.ask(message)
  await chat.say('Tidy up')
  await shown('Neither')
  await button('Stop').click()
  // The same list is checked twice, against the live chat and against the one reopened from the
  // history. "Ice fl" is absent, as the attempts that broke off leave no trace.
  const transcript = [
    ...['Why is that?', 'Thoughts', 'The assistant gave no answer this time. Try asking again'],
    ...['Then how?', 'Ice floats.'],
    ...['Go on', 'It is', 'The answer got too long and breaks off here. Say “go on” for the rest'],
    ...['Tidy up', "Couldn't delete pages · Reed, Moss", 'Neither', 'Stopped'],
  ]
  await expectLines(...transcript)
  await button('New chat').click()
  await button('Chat history').click()
  await button('Why is that?').click()
  await expectLines(...transcript)
})

test('"Thinking" does not show while the assistant waits for an answer, even after a message', async () => {
  await chat.beginChat({ toolCalls: [['ask_user', { questions: [{ question: 'Which lake?' }] }]] }, 'Noted.')
  await chat.say('Plan a survey')
  await shown('Which lake?')
  await chat.say('Wait')
  await shown('Wait')
  // The text may still be there for a moment after the message is sent, so its disappearance is
  // polled.
  await expect.poll(() => chat.transcript.innerText(), PATIENCE).not.toContain('Thinking')
  await button('Skip').click()
  await shown('Noted.')
})

test('Stop works while a message waits for a long chat to be summarised', async () => {
  const summarising = Promise.withResolvers<void>()
  const long = 'word '.repeat(20_000)
  // The fourth reply writes nothing and only signals that it was asked for, which leaves its
  // request open for "Stop" to end. The last one shows that the chat still works.
  await chat.beginChat(
    { content: 'One.', promptTokens: 90_000 },
    { content: 'Two.', promptTokens: 101_000 },
    REFUSALS.noBalance,
    () => summarising.resolve(),
    'Good.',
  )
  for (const answer of ['One.', 'Two.']) {
    await chat.say(long)
    await shown(answer)
    // An answer's text can be visible before its turn is over, so the next long message waits for
    // the end.
    await chat.untilIdle()
  }
  await chat.say('Three')
  await summarising.promise
  await button('Stop').click()
  await shown('Stopped')
  await chat.ask('Four')
})

test('a text file in an old encoding is readable for the model, and keeps its name in the chat', async () => {
  const account = await chat.beginChat('Green.')
  // The paste event is built inside the page, because bytes in an old encoding cannot be typed.
  await chat.composer.evaluate((field) => {
    const clipboardData = new DataTransfer()
    const bytes = Uint8Array.from([0xba, 0xfe, 0xcb, 0xae, 0xb5, 0xc4]) // 湖水的, in GBK
    clipboardData.items.add(new File([bytes], 'old.csv', { type: 'text/csv' }))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await chat.panel.getByText('Text · 1 KB').waitFor()
  await chat.ask('Which colour?')
  await expectLines('old.csv', 'Which colour?', 'Green.')
  // The path lies in JSON that may itself be quoted, so any number of backslashes is allowed
  // before each quotation mark.
  const [, textPath = ''] = /"textPath\\*":\\*"([^"\\]+)/.exec(lastRequestText(account)) ?? []
  // Reading the file as UTF-8 shows that its text was converted, not just copied.
  expect(readFileSync(textPath, 'utf8')).toBe('湖水的')
})

test('a file that is dropped on the panel is attached', async () => {
  await chat.beginChat()
  const { x = 0, y = 0 } = (await chat.panel.boundingBox()) ?? {}
  // The drag goes through the browser's own protocol with a real path, as a file dragged from the
  // desktop would. An event made by a script could not carry one.
  const data = { items: [], files: [join(chat.root, '输出/Mud.md')], dragOperationsMask: 1 }
  const devTools = await page().context().newCDPSession(page())
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    devTools.send('Input.dispatchDragEvent', { type, x: x + 200, y: y + 200, data })
  await drag('dragEnter')
  await drag('dragOver')
  await chat.panel.getByText('Drop to add to your message').waitFor()
  await drag('drop')
  await chat.panel.getByText('Text · 1 KB').hover()
  await button('Remove Mud.md').click()
  await chat.panel.getByRole('list', { name: 'Attachments to send' }).waitFor({ state: 'detached' })
})

test('Stop works right after the first message', async () => {
  await chat.beginChat({ answerAfter: NEVER })
  await chat.say('Never mind')
  await button('Stop').click()
  await expectLines('Never mind', 'Stopped')
})

test("an empty account is reported, and a chat goes on after a crash of the assistant's process", async () => {
  const account = await chat.beginChat(
    'Ice floats.',
    REFUSALS.noBalance,
    { content: 'Hm', answerAfter: NEVER },
    'Back.',
  )
  await chat.ask('First')
  await chat.ask('Second')
  await shown('Your DeepSeek balance is too low')
  await chat.say('Third')
  await shown('Hm')
  // Only a direct child of this application with exactly this name is chosen, so another running
  // instance is left alone. If there is none, pgrep fails and so does the test.
  const host = execFileSync('pgrep', ['-P', String(chat.app.process.pid), '-x', 'velto-agent'])
  process.kill(Number(host), 'SIGKILL')
  await shown('The assistant process exited unexpectedly')
  await chat.untilIdle()
  await chat.ask('Fourth')
  await shown('Back.')
  // The answer from before the crash is in the new request, so the conversation outlived the
  // process that held it.
  expect(lastRequestText(account)).toMatch(/Ice floats\..*Fourth/)
})

test('a pasted picture is not sent to a model that cannot see it, and reaches one that can', async () => {
  const account = await chat.beginChat('One pixel.')
  await chat.composer.evaluate((field, base64) => {
    const clipboardData = new DataTransfer()
    // The decoded string has one character for each byte, and its character codes are the bytes of
    // the picture.
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    // The file has no name of its own, yet the chat has to call it "image.png".
    clipboardData.items.add(new File([bytes], '', { type: 'image/png' }))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, PIXEL)
  await button('View image.png').click()
  await page().keyboard.press('Escape')
  await button('View image.png').click()
  for (const key of ['Tab', 'Tab', 'Enter']) await page().keyboard.press(key)
  await button('Model: V4.1 Flash').click()
  await page().getByRole('menuitemradio', { name: 'V4 Pro' }).click()
  await chat.say('What is this?')
  await button('Switch to V4.1 Flash').click()
  // An empty list of requests proves that the message was held back before the model was asked,
  // and the text is still there to be sent.
  expect([await chat.composer.inputValue(), account.requests]).toEqual(['What is this?', []])
  await button('Send').click()
  await shown('One pixel.')
  expect(lastRequestText(account)).toContain('data:image/png;base64,')
})

test('a stored chat can be found, renamed, continued and deleted, and an unsent message stays meanwhile', async () => {
  const account = await chat.beginChat('They winter in the south.', 'In March.')
  await chat.ask('Where are the cranes?')
  await chat.composer.fill('Half a thought')
  await button('New chat').click()
  await button('Chat history').click()
  // Capitals find a question written in small letters, so the search ignores case.
  await chat.panel.getByRole('searchbox').fill('CRANES')
  await chat.panel.getByRole('listitem').filter({ hasText: 'Where are the cranes?' }).hover()
  await button('Rename').click()
  // The old title is not deleted first. The exact name looked for next shows that typing replaced
  // it.
  await page().keyboard.type('Cranes')
  await page().keyboard.press('Enter')
  await button('Cranes').click()
  await expectLines('Where are the cranes?', 'They winter in the south.')
  expect(await chat.composer.inputValue()).toBe('Half a thought')
  await chat.ask('When are they back?')
  expect(lastRequestText(account)).toMatch(/south.*back\?/)

  await chat.composer.fill('Another half')
  await button('Chat history').click()
  const current = chat.panel.getByRole('listitem').filter({ hasText: 'Current' })
  await current.hover()
  // The question that follows is answered by one of the prepared dialog answers.
  await button('Delete', current).click()
  await button('Cranes').waitFor({ state: 'detached' })
  await page().keyboard.press('Escape')
  await shown('I can help you')
  await page().keyboard.press('Escape')
  await chat.panel.waitFor({ state: 'detached' })
  await page().reload()
  await chat.disc.click()
  await expectUnsent('Another half')
})

test('a book that the assistant has filed from a message still opens when the chat is gone', async () => {
  // The path of the attached file is unknown until the first request, so the item starts out
  // empty. The prepared reply keeps a reference to this object, and filling it in later changes
  // what the model will say.
  const move = { action: 'move', topic: 'Lakes', items: [''] }
  const account = await chat.beginChat('Nine metres.', { toolCalls: [['manage_topics', move]] }, 'It is in Lakes.')
  await attachSurvey()
  await chat.ask('How deep is it?')
  // This has to happen between the two messages: the first request reveals the path, and the
  // second one uses it.
  move.items = [/"path\\*":\\*"([^"\\]+)/.exec(lastRequestText(account))?.[1] ?? '']
  await chat.ask('Put it into Lakes')
  await button('Chat history').click()
  const current = chat.panel.getByRole('listitem').filter({ hasText: 'Current' })
  await current.hover()
  await button('Delete', current).click()
  await current.waitFor({ state: 'detached' })
  await chat.disc.click()
  await page().getByRole('button', { name: 'Sources' }).click()
  await page().getByRole('main').getByText('Survey', { exact: true }).click()
  // The book's own text is the proof: the entry in the list could remain even if its file had gone
  // with the chat.
  await page().getByText('The lake is nine metres deep.').waitFor()
})
