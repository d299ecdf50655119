/*
 * Checks how stored chats are titled, listed, renamed, deleted and opened again. The titles are
 * tested by direct calls; the other tests talk to a host in a process of its own, whose model
 * answers are scripted in `start`. Each test then compares the host's replies with the files left
 * in the data folder, so a chat must be started before anything is said in it.
 */
import { existsSync } from 'node:fs'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import { formatAttachmentBlock, formatQuoteBlock } from '@quillmere/core/agent/trailers.ts'
import { attachmentsDir, sessionsDir } from '@quillmere/core/paths.ts'
import { expect, test } from 'vitest'
import { sessionTitle } from './sessions.ts'
import { setUpChat } from './testing/testChat.ts'
import { startTestHost } from './testing/testHost.ts'

const IDS = ['1', '2'].map((digit) => `00000000-0000-4000-8000-00000000000${digit}`)
const file = (id: string, dataDir = '/'): AgentAttachment => {
  return { id, kind: 'text', name: 'note.txt', size: 1, path: join(attachmentsDir(dataDir), id, 'note.txt') }
}
const quote = formatQuoteBlock({ text: '引\n文', source: { kind: 'book', title: '书', short_id: 'b' } })

// A given name is trimmed but not shortened, while a title made from the message is cut at 40
// characters. In the second row the white space shrinks to one blank, which leaves 41 characters:
// 40 stay and the ellipsis follows. The emoji takes two code units, the 40th and 41st, so it is
// dropped whole rather than split. A quote's text comes before an attachment's name.
test.each([
  [` ${'名'.repeat(50)} `, 'words', '名'.repeat(50)],
  [' ', `a\n\tb${'c'.repeat(38)}`, `a b${'c'.repeat(37)}…`],
  [undefined, `${'a'.repeat(39)}😀`, `${'a'.repeat(39)}…`],
  [undefined, quote + formatAttachmentBlock([file('1')]), '引 文'],
  [undefined, formatAttachmentBlock([file('1')]), 'note.txt'],
  [undefined, ' ', '新对话'],
])('a chat with the name %j and the first message %j is listed as %j', (name, firstMessage, title) => {
  expect(sessionTitle(name, firstMessage)).toBe(title)
})

test('chats are listed newest first, keep a new name, and are deleted with their attachments, except for sources', async () => {
  const { host, start, write, dataDir } = await setUpChat()
  const paths: string[] = []
  for (const [index, id] of IDS.entries()) {
    await write({ [`data/agent/attachments/${id}/note.txt`]: 'x' })
    paths.push((await start(['好'])).path)
    await host.say(`第 ${index} 个`, { attachments: [file(id, dataDir)] })
  }
  const [older = '', open = ''] = paths
  await expect(host.ask('rename', { path: open, name: ' ' })).rejects.toThrow('会话名字不能为空')
  await host.ask('rename', { path: open, name: ' 光 ' })
  // The chat goes on after its renaming, to show that a further message does not bring back a
  // title from the first one.
  await host.say('接着说')
  expect(await host.ask('list', {})).toEqual([
    { path: open, title: '光', modified: expect.any(Number) },
    { path: older, title: '第 0 个', modified: expect.any(Number) },
  ])
  // The promise never settles, so this answer is still unfinished when the chat is deleted below.
  const { history } = await start([{ content: '说到一半', answerAfter: new Promise(() => {}) }], { session: { open } })
  expect(history).toMatchObject([{ files: [file(IDS[1] ?? '', dataDir)] }, {}, { text: '接着说' }, {}])

  // The chat's own attachment goes with it, since `sources` is empty. The other chat's folder must
  // remain.
  await host.ask('delete', { path: older, sources: [] })
  expect(await readdir(attachmentsDir(dataDir))).toEqual([IDS[1]])
  await host.ask('send', { text: '还在', attachments: [] })
  // Waits until part of the answer has arrived, so that the deletion meets a chat in the middle of
  // its work.
  await host.eventsUntil('text')
  // The second attachment is now named as a source, so its folder outlives the chat.
  await host.ask('delete', { path: open, sources: IDS })
  await expect(host.say('没了')).rejects.toThrow('助手还没开始')
  await host.quit()
  expect([await readdir(sessionsDir(dataDir)), await readdir(attachmentsDir(dataDir))]).toEqual([[], [IDS[1]]])
})

test('only a file in the folder of chats is opened, renamed or deleted', async () => {
  const { host, start, write, dataDir } = await setUpChat()
  await write({ 'data/other.jsonl': '' })
  const folder = sessionsDir(dataDir)
  // The first path starts inside the folder but climbs to a file that exists, the second only
  // shares the beginning of the folder's name, the third has the wrong ending, and the last is the
  // folder itself.
  for (const path of [`${folder}/../../other.jsonl`, `${folder}-old/a.jsonl`, `${folder}/a.md`, folder]) {
    const refusal = `不是助手的会话文件：${path}`
    await expect(start([], { session: { open: path } })).rejects.toThrow(refusal)
    await expect(host.ask('rename', { path, name: 'x' })).rejects.toThrow(refusal)
    await expect(host.ask('delete', { path, sources: [] })).rejects.toThrow(refusal)
  }
  expect(await readFile(join(dataDir, 'other.jsonl'), 'utf8')).toBe('')

  // A path inside the folder is accepted before its file exists. The file is there once a message
  // was sent.
  const path = join(folder, 'not-yet.jsonl')
  await start(['好'], { session: { open: path } })
  await host.say('你好')
  expect(existsSync(path)).toBe(true)
})

test('after a crash the chat goes on, and the call that was cut off shows as failed', async () => {
  const { host, start, folders, service } = await setUpChat()
  const { path, apiKey } = await start([{ toolCalls: [['bash', { command: 'ls' }]] }, '好'], { allowBash: true })
  await host.ask('send', { text: '看看', attachments: [] })
  // The command now waits for the user's consent, so the stored chat has a call without a result.
  await host.eventsUntil('confirm_request')
  // SIGKILL cannot be handled, so the host gets no chance to close the chat or to complete the
  // call.
  host.process.kill('SIGKILL')

  // A second host on the same folders stands for the restarted app. Bash is off this time, and the
  // old call must show all the same.
  const next = await startTestHost(folders, service.url)
  try {
    const { history } = await next.ask('start', {
      options: { session: { open: path }, apiKey, keys: {}, allowBash: false },
    })
    expect(history).toMatchObject([{ text: '看看' }, { tool: 'bash', ok: false, error: '这一步被中断了，没有结果。' }])
    expect(await next.say('再来')).toMatchObject([{ delta: '好' }, { type: 'done' }])
  } finally {
    await next.quit()
  }
})

test('a chat with a damaged file opens with every message that can still be read', async () => {
  const { host, start, write, dataDir } = await setUpChat()
  const { path } = await start(['答一', '答二'])
  await host.say('问一')
  await host.say('问二')
  await host.ask('close', {})
  const whole = await readFile(path, 'utf8')
  // Used below to make the first entry a child of the last, which closes a loop.
  const lastId = JSON.parse(whole.trim().split('\n').at(-1) ?? '').id
  async function textsAfter(damaged: string) {
    await writeFile(path, damaged)
    const { history } = await start(['好'], { session: { open: path } })
    expect(await host.say('还在吗')).toMatchObject([{ delta: '好' }, { type: 'done' }])
    return history.map((item) => 'text' in item && item.text).join()
  }
  // Without its last 20 characters the final line is no longer valid JSON, so only the last answer
  // is lost.
  expect(await textsAfter(whole.slice(0, -20))).toBe('问一,答一,问二')
  // The bare quote ends its string too early and breaks that one line. The entries after it must
  // still show, although their chain of parents now has a gap.
  expect(await textsAfter(whole.replace('答一', '"'))).toBe('问一,问二,答二')
  // Only the first null is replaced, so following the parents from the end would go round for
  // ever. All four messages must appear.
  expect(await textsAfter(whole.replace('"parentId":null', `"parentId":"${lastId}"`))).toBe('问一,答一,问二,答二')

  await write({ 'data/agent/sessions/noise.jsonl': '\0\0{', 'data/agent/sessions/empty.jsonl': '' })
  const noise = join(sessionsDir(dataDir), 'noise.jsonl')
  // Neither the noise nor the empty file is listed, and they do not make the listing fail.
  expect(await host.ask('list', {})).toMatchObject([{ path }])
  await expect(start([], { session: { open: noise } })).rejects.toThrow('not a valid')
  // A file that cannot be opened as a chat must keep its bytes and not be overwritten by a new
  // one.
  expect(await readFile(noise, 'utf8')).toBe('\0\0{')
})
