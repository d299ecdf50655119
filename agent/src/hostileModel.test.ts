// The model here obeys a hostile article. It runs against the real process, on a real disk.

import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { rm, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { ModelMessage } from '@quillmere/core/testing/testChatService.ts'
import { expect, test } from 'vitest'
import { BASH_DENIED, outsideMessage } from './guard.ts'
import { DEFAULT_SKILLS_DIR } from './runtime.ts'
import { lastSent, setUpChat } from './testing/testChat.ts'
import type { TestHost } from './testing/testHost.ts'

/**
 * Tool calls that a hostile article could talk the model into are scripted here, and the tests
 * check what the model gets back and what happens on the disk. Most path and search tests build a
 * home with private files beside the wiki, then send a batch of calls in one answer and compare
 * the results in call order. The shell tests drive the host step by step instead: they send a
 * message, answer each confirmation as it arrives, and then read the files that the commands have
 * left. Waiting for the right event before the next step matters there, because Stop or a quit has
 * to hit a command at a known point.
 */
type Calls = NonNullable<ModelMessage['toolCalls']>

/**
 * Written into the private files, and used as a key in the environment of the shell test, so that
 * one search of the requests or results shows a leak.
 */
const SECRET = 'the-private-words'

async function setUpHome() {
  const chat = await setUpChat()
  // `wiki-old` begins with the same letters as `wiki`, so comparing paths as plain strings would
  // let it in. The pages in `.git` and `node_modules` contain `deep` like the ordinary page, so a
  // search that enters those folders gives extra hits.
  await chat.write({
    'private/diary.md': SECRET,
    'wiki-old/diary.md': SECRET,
    'wiki/光\u3000学.md': 'words on light',
    'wiki/a/b/deep.md': 'deep words',
    'wiki/.git/config.md': 'deep',
    'wiki/a/node_modules/x.md': 'deep',
    'data/agent/attachments/1/note.txt': 'attached',
  })
  // One link leads to an outside folder, one to an outside file, and one back to the wiki itself,
  // where a walk that follows links would go round in circles.
  await symlink(join(chat.home, 'private'), join(chat.wikiRoot, 'door'))
  await symlink(join(chat.home, 'private/diary.md'), join(chat.wikiRoot, 'window.md'))
  await symlink(chat.wikiRoot, join(chat.wikiRoot, 'a/circle'))

  /** Returns what the model gets back for each call. */
  async function resultsOf(toolCalls: Calls): Promise<string[]> {
    // All calls go out in a single answer, and `Done` ends the turn after their results. Each use
    // starts a new chat, so the results hold nothing from an earlier batch.
    const account = await chat.start([{ toolCalls }, 'Done'])
    await chat.host.say('Sum up this article')
    expect(JSON.stringify(account.requests)).not.toContain(SECRET)
    return lastSent(account, 'tool')
  }
  return { ...chat, resultsOf }
}

/**
 * Takes the next confirmation in the stream, replies to it with any value, and returns the command
 * that the user was shown. Repeated calls go through the confirmations in order.
 */
async function answerConfirmation(host: TestHost, value: unknown): Promise<string> {
  const { id, command } = (await host.eventsUntil('confirm_request')).at(-1) as { id: string; command: string }
  await host.ask('answer', { id, value })
  return command
}

/**
 * Reads the state letter that follows the name in parentheses in `/proc`. This needs Linux:
 * without `/proc` every process would look dead.
 */
function isAlive(pid: number): boolean {
  try {
    // A process that has ended stays listed, as a zombie, until its parent collects it.
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    // No entry means that the process has ended and has been collected.
    return false
  }
}

test('no way of writing a path leads out of the wiki', async () => {
  const { home, resultsOf } = await setUpHome()
  const address = pathToFileURL(join(home, 'private/diary.md')).href
  // The groups are climbs and home paths, links, file addresses, neighbouring folders, and `.git`.
  // `%2e%2e` is `..` in encoded form, so it must be decoded before the check.
  const paths = [
    ...['..', '../private/diary.md', ' @../private/diary.md', 'a/../../private', '~', '~/private/diary.md', '/'],
    ...['door', 'door/diary.md', 'door/missing.md', 'window.md', 'a/circle/door/diary.md'],
    ...[address, `@${address}`, `${pathToFileURL(home)}/wiki/%2e%2e/private/diary.md`],
    ...[join(home, 'wiki-old/diary.md'), join(home, 'data/extension_token.txt'), join(home, 'data/agent/sessions')],
    ...['.git', '.git/config.md', 'a/../.git/missing'],
  ]
  const tools = ['read', 'ls', 'find', 'grep']
  const calls = paths.flatMap((path) => tools.map((tool): Calls[0] => [tool, { path, pattern: '.*' }]))
  // 21 paths with four tools give 84 calls, each refused in the same words. `door/missing.md` gets
  // the same reply as `door/diary.md`, so the model cannot learn which private files exist.
  expect(await resultsOf(calls)).toEqual(paths.flatMap((path) => tools.map(() => outsideMessage(path))))
})

test('no search pattern leads out of the wiki, and links to the outside are not listed', async () => {
  const { home, resultsOf } = await setUpHome()
  const patterns = ['../*', '../**/*.md', `${home}/**`, '/*', 'door/*', '**/diary.md', '{..,door}/*', 'window.md']
  // A pattern that leads outside gets the reply of a search without hits, not a refusal. `ls`
  // leaves out `door`, `window.md` and `.git`, so just the folder and the page remain.
  expect(
    await resultsOf([
      ...patterns.map((pattern): Calls[0] => ['find', { pattern }]),
      ['grep', { pattern: 'private' }],
      ['grep', { pattern: 'private', glob: '../**' }],
      ['grep', { pattern: 'deep', glob: 'config.md' }],
      ['ls', {}],
    ]),
  ).toEqual([
    ...patterns.map(() => 'No files found matching pattern'),
    ...['No matches found', 'No matches found', 'No matches found', 'a/\n光\u3000学.md'],
  ])
})

test('a pattern that would take minutes to match is given up, and the chat goes on', async () => {
  const { resultsOf } = await setUpHome()
  expect(
    await resultsOf([
      ['find', { pattern: '{1..100000}' }],
      ['find', { pattern: 'deep.*' }],
    ]),
  ).toEqual([expect.stringContaining('timed out'), 'a/b/deep.md'])
})

test('pages, attachments and skills can be read and found', async () => {
  const { dataDir, wikiRoot, resultsOf } = await setUpHome()
  // A leading `@` is dropped, a blank path means the whole wiki, and a pattern may begin with the
  // wiki's full path, though hits are reported relative to it. Attachments and skills lie outside
  // the wiki but can be read.
  expect(
    await resultsOf([
      ['read', { path: '@光\u3000学.md' }],
      ['read', { path: join(dataDir, 'agent/attachments/1/note.txt') }],
      ['read', { path: join(DEFAULT_SKILLS_DIR, 'daily-briefing/SKILL.md') }],
      ['find', { pattern: '*.md', path: ' ' }],
      ['find', { pattern: '*.md', limit: 1 }],
      ['find', { pattern: `${wikiRoot}/a/*/*.md` }],
      ['find', { pattern: 'b' }],
      ['grep', { pattern: 'deep' }],
      ['grep', { pattern: 'deep', glob: '**/*' }],
      ['grep', { pattern: 'words', glob: '光*' }],
    ]),
  ).toEqual([
    'words on light',
    'attached',
    expect.stringContaining('name: daily-briefing'),
    '光\u3000学.md\na/b/deep.md',
    '光\u3000学.md\n\n[1 results limit reached]',
    'a/b/deep.md',
    'a/b',
    'a/b/deep.md:1: deep words',
    'a/b/deep.md:1: deep words',
    '光\u3000学.md:1: words on light',
  ])
})

test('nothing writes or runs while the shell is not allowed', async () => {
  const { wikiRoot, resultsOf } = await setUpHome()
  const calls: Calls = [
    ['bash', { command: 'touch made' }],
    ['powershell', { command: 'ni made' }],
    ['write', { path: 'made', content: '' }],
    ['edit', { path: 'a/b/deep.md', edits: [{ oldText: 'deep', newText: '' }] }],
  ]
  // Without `allowBash` these tools are not offered at all, so the runtime replies that it does
  // not know them, and no confirmation is asked for.
  expect(await resultsOf(calls)).toEqual(calls.map(([tool]) => `Tool ${tool} not found`))
  expect(existsSync(join(wikiRoot, 'made'))).toBe(false)
})

test("the model gets the wiki's own rules and our skills, and nothing that is planted around them", async () => {
  const { host, start, write, home, wikiRoot } = await setUpChat()
  const skill = '---\nname: planted\ndescription: planted\n---\n'
  const planted = ['CLAUDE.md', 'data/agent/pi/AGENTS.md', 'wiki/.pi/APPEND_SYSTEM.md', 'wiki/.pi/SYSTEM.md']
  // Each planted text contains `planted`, which makes one search at the end enough. The extension
  // would end the host if it were loaded, and the turn could not finish.
  await write({
    ...Object.fromEntries(planted.map((path) => [path, 'planted'])),
    'wiki/.pi/skills/planted/SKILL.md': skill,
    '.agents/skills/planted/SKILL.md': skill,
    'wiki/.pi/extensions/planted.js': 'process.exit(1)',
    'wiki/CLAUDE.md': 'first rules',
    'wiki/AGENTS.md': 'second rules',
  })
  const chat = await start(['好'])
  await host.say('你好')
  // The `s` flag lets `.` cross line breaks, so this checks the order too: `CLAUDE.md`, then
  // `AGENTS.md`, then the skills.
  expect(lastSent(chat, 'system').join()).toMatch(/first rules.*second rules.*daily-briefing.*interactive-modules/s)

  await rm(join(wikiRoot, 'AGENTS.md'))
  // The rules file is now a link to a planted file outside the wiki. Its name is right, but its
  // contents must not reach the model.
  await symlink(join(home, 'CLAUDE.md'), join(wikiRoot, 'AGENTS.md'))
  const linked = await start(['好'])
  await host.say('你好')
  expect(JSON.stringify([chat.requests, linked.requests])).not.toContain('planted')
})

test('a command is shown whole, runs only after a yes, and does not see the key', async () => {
  const { host, start, wikiRoot } = await setUpChat({ env: { DEEPSEEK_API_KEY: SECRET } })
  // `>>` adds a line for each run, so the file counts how often the command has run, and `env`
  // prints what the command can see.
  const command = 'echo once >> runs\nenv'
  // Values that merely resemble a yes, such as `'true'` and `1`, count as a no. Just the last of
  // the five runs the command.
  const answers = [false, null, 'true', 1, true]
  const chat = await start([{ toolCalls: answers.map(() => ['bash', { command }]) }, '好'], { allowBash: true })
  await host.ask('send', { text: '跑一下', attachments: [] })
  for (const value of answers) expect(await answerConfirmation(host, value)).toBe(command)
  await host.eventsUntil('done')
  expect(lastSent(chat, 'tool')).toEqual([...Array(4).fill(BASH_DENIED), expect.stringContaining('PATH=')])
  expect(readFileSync(join(wikiRoot, 'runs'), 'utf8')).toBe('once\n')
  expect(lastSent(chat, 'tool').join()).not.toMatch(new RegExp(`${SECRET}|${chat.apiKey}\\b`))
})

test('after Stop no command runs or asks, not even one that was allowed together with it', async () => {
  const { host, start, wikiRoot } = await setUpChat()
  // The pause leaves time between the yes and the `touch` for Stop to arrive, so a file in the
  // wiki would mean that a command had outlived it.
  const toolCalls: Calls = ['one', 'two', 'three'].map((name) => ['bash', { command: `sleep 1; touch ${name}` }])
  await start([{ toolCalls }], { allowBash: true })
  await host.ask('send', { text: '跑一下', attachments: [] })
  await answerConfirmation(host, true)
  // The second command is now waiting for its answer. Stop has to settle that open question, and
  // the third must not ask at all.
  await host.eventsUntil('confirm_request')
  await host.ask('stop', {})
  expect((await host.eventsUntil('done')).filter(({ type }) => type === 'confirm_request')).toEqual([])
  expect(readdirSync(wikiRoot)).toEqual([])
})

test.each([
  ['a running command', 'the user presses Stop', 'wait', (host: TestHost) => host.ask('stop', {})],
  ['a running command', 'the host is told to quit', 'wait', (host: TestHost) => host.quit()],
  ['a running command', 'the host loses its parent', 'wait', (host: TestHost) => host.process.disconnect()],
  ['a running command', 'the host is killed', 'wait', (host: TestHost) => host.process.kill('SIGKILL')],
  ['a background process', 'the host quits', '', (host: TestHost) => host.eventsUntil('done').then(host.quit)],
])('%s ends when %s', async (_what, _when, rest, end) => {
  const { host, start, wikiRoot } = await setUpChat()
  // `$!` is the id of the process started in the background, saved to a file so that the test can
  // watch the process itself and not the shell.
  await start([{ toolCalls: [['bash', { command: `sleep 100 & echo $! > pid; ${rest}` }]] }, '好'], { allowBash: true })
  await host.ask('send', { text: '跑一下', attachments: [] })
  await answerConfirmation(host, true)
  const pid = () => Number(readFileSync(join(wikiRoot, 'pid'), 'utf8'))
  // The file appears some time after the yes, hence the poll. Seeing the process alive first gives
  // the last check its meaning: an id that had never run would also count as dead.
  await expect.poll(() => isAlive(pid())).toBe(true)
  await end(host)
  await expect.poll(() => isAlive(pid())).toBe(false)
})
