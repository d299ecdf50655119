// An outside assistant writes the day's briefing while the user watches: from a feed on loopback to the open screen.

import { execFileSync } from 'node:child_process'
import type { Row } from '@quillmere/core/db/connection.ts'
import { digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type FeedSite, openFeedSite } from '../app/renderer/feeds/testing/feedSite.ts'
import { DIGEST_TASK_PROMPT } from '../app/renderer/inbox/briefing/digestTaskPrompt.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const TODAY = localDate()
/**
 * The tools' answers can be told apart by their source: the gauge is mentioned only on this page,
 * while the feed's entry has just the short summary.
 */
const ARTICLE = `<html><title>Ice</title><article><p>${'The gauge showed four degrees all winter. '.repeat(30)}</p></article></html>`

let site: FeedSite
let wiki: WikiWindow
let callTool: CallTool
/** The short id of the one item that the briefing cites. */
let item: string

const button = (name: string) => wiki.app.page.getByRole('button', { name, exact: true })
const editor = () => wiki.app.page.locator('[role="tabpanel"]:not([data-hidden-panel]) .page-text')
/**
 * A fetch time of 1 lies far in the past. The feed is stored as just fetched, so that it does not
 * fall due before a test wants it to.
 */
const makeFeedsDue = () => wiki.app.page.evaluate(() => window.velto.db.execute('UPDATE feeds SET last_fetched_at = 1'))

beforeAll(async () => {
  site = await openFeedSite()
  site.answers['/ice'] = async () => [200, 'text/html', ARTICLE]
  const entries = [
    { title: 'The lake that forgot to freeze', link: `${site.origin}/ice`, summary: 'No ice this year.' },
  ]
  // The delay makes the tool wait for the feed. An answer given too early would lack the item.
  const url = site.publish('/feed', { title: 'Field Notes', entries }, { delayMs: 300 })
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '---\nkind: question\n---\n',
      '输出/Why lakes freeze.md': '---\ntopic: "[[Lakes]]"\n---\nThey do so every winter.\n',
      '主题介绍.md': '- [[Lakes]]：Still waters and their seasons\n',
    },
    rows: {
      feed_folders: [{ id: 'science', name: 'Science', sort_order: 0, created_at: 1 }],
      feeds: [
        { id: 'notes', title: 'Field Notes', url, folder_id: 'science', last_fetched_at: Date.now(), created_at: 1 },
      ],
    },
  })
  callTool = await connectTools(wiki.app)
  await button('Daily digest').click()
})

afterAll(async () => {
  await wiki.app.stop()
  site.close()
})

/** Returns the calls that the task's instructions spell out as `tool(name="value", …)`. */
function callsOfTask(): Array<{ tool: string; args: Row }> {
  // Turns a call such as check_feeds(action="list", period="week") into JSON by quoting the names
  // before the equals signs. The instructions must therefore keep to values that are valid JSON
  // and contain no closing parenthesis.
  return [...DIGEST_TASK_PROMPT.matchAll(/(\w+)\((action=[^)]*)\)/g)].map(([, tool = '', args = '']) => ({
    tool,
    args: JSON.parse(`{${args.replace(/(\w+)=/g, '"$1":')}}`),
  }))
}

test('the calls of the daily task lead from a due feed to the briefing on the screen', async () => {
  await makeFeedsDue()
  // These values are known from the start. The others are taken from the answers, as an assistant
  // would do it, so the calls must run one by one in the order of the instructions.
  const placeholders: Row = { digest: TODAY, topic: 'Lakes', title: 'Why lakes freeze' }
  const answers: Row[] = []
  for (const { tool, args } of callsOfTask()) {
    // An argument without a known value keeps what the instructions say, such as the action.
    for (const name of Object.keys(args)) args[name] = placeholders[name] ?? args[name]
    const answer = await callTool(tool, args)
    answers.push(answer)
    placeholders.period ??= answer.material?.period
    item ??= answer.items?.[0].item
    placeholders.item = item
    // Built again after each answer, so that it holds the item's id as soon as one is known. The
    // item is cited twice but has to appear once among the cited items.
    placeholders.body = `No ice [[feed:${item}]].\n\n## Science\n\nFor [[lakes]] this differs from "Why lakes freeze" [[feed:${item}]].`
  }
  // Collects arguments that a tool ignored and notes about its data. One misspelt argument in the
  // instructions would show up here.
  expect(answers.flatMap(({ ignored, data_note }) => ignored ?? data_note ?? [])).toEqual([])
  // The texts are in the order of the calls, so the instructions must spell out exactly seven.
  expect(answers.map((answer) => JSON.stringify(answer))).toEqual(
    [
      '"item_count":1',
      'No ice this year.',
      'Still waters and their seasons',
      'Why lakes freeze',
      'They do so every winter.',
      'The gauge showed four degrees',
      `"cited_items":["${item}"]`,
    ].map((text) => expect.stringContaining(text)),
  )

  await editor().getByText('Why lakes freeze').waitFor()
  // The attribute may be longer than the short id, so only its beginning is compared.
  await editor().locator(`[data-feed-citation^="${item}"]`).first().waitFor()
  // That the assistant has read the item does not make it seen by the user.
  expect((await callTool('check_feeds', { action: 'list' })).total_unseen).toBe(1)
})

test('words typed just before a rewrite are in the history, and come back from the review', async () => {
  await editor().getByText('No ice').click()
  // The pointer leaves the text: a citation under it would open its card, which would cover the review's buttons.
  await wiki.app.page.mouse.move(0, 0)
  await wiki.app.page.keyboard.press('End')
  await wiki.app.page.keyboard.type(' I saw it myself')
  // The tool is called right after the last key, so the typed words have to be saved before they
  // are overwritten.
  const receipt = await callTool('edit_page', {
    action: 'create',
    kind: '速递',
    body: `A warm winter [[feed:${item}]].`,
  })
  expect(receipt).toMatchObject({ overwritten: true, edited_by_user: true })
  // The history is read once, so the commit with the user's words must exist by the time the tool
  // has answered.
  expect(execFileSync('git', ['log', '-p', '--', digestRel(TODAY)], { cwd: wiki.root }).toString()).toContain(
    'I saw it myself',
  )

  await editor().getByText('A warm winter').waitFor()
  // The old text stays visible beside the new one during the review. Its link shows the page's own
  // spelling, "Lakes", and its citation the item's title.
  await editor().getByText(`For Lakes this differs from "Why lakes freeze" [The lake that forgot to freeze].`).waitFor()
  await button('Reject all').click()
  await expect.poll(() => wiki.read(digestRel(TODAY))).toContain('I saw it myself')
})

test('the tool waits for a feed that does not respond, and then says that its data is old', async () => {
  site.answers['/feed'] = async () => null
  await makeFeedsDue()
  // The item from the earlier fetch is still listed, together with the note about the failed one.
  expect(await callTool('check_feeds', { action: 'list', period: 'week' })).toMatchObject({
    count: 1,
    data_note: expect.stringContaining('Could not fetch new items'),
  })
})
