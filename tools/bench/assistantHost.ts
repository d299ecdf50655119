// How long the main process waits for the assistant's: to start a chat, send a message, and list many stored chats.

import { readFile } from 'node:fs/promises'
import { startChatService } from '@quillmere/core/testing/testChatService.ts'
import { makeTestFolders, startTestHost, type TestHost } from '../../agent/src/testing/testHost.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 5
const STORED_CHATS = 500
const TURNS_PER_CHAT = 10

export async function assistantHostSpeed(): Promise<Measurement[]> {
  const [folders, service] = await Promise.all([makeTestFolders(), startChatService()])
  // Shared by the service's callback and `timeSend`. The callback looks the variable up when a
  // request arrives, so it settles the promise of the latest send.
  let requested = Promise.withResolvers<void>()
  const { apiKey } = service.openAccount((response) => {
    requested.resolve()
    // Refusing the request at once ends the turn quickly. No answer is needed, as the clock stops
    // when the request arrives.
    response.writeHead(400).end()
  })
  const start = (host: TestHost, key = apiKey) =>
    host.ask('start', { options: { session: 'new', apiKey: key, keys: {}, allowBash: false } })

  async function timeSend(host: TestHost): Promise<number> {
    // Has to come before the message is sent. The old promise is already settled after the first
    // send and would give a time near zero.
    requested = Promise.withResolvers()
    const turn = host.say('What is new?')
    // The time ends with the request, but the function returns only after the turn is over, so
    // that the next message doesn't meet one still running.
    return timed(() => requested.promise).finally(() => turn)
  }

  async function timeOneProcess() {
    const began = performance.now()
    const host = await startTestHost(folders, service.url)
    await start(host)
    const firstStart = performance.now() - began
    // The elements are awaited from left to right, so the first is the first message of this
    // process.
    const [firstSend, send] = [await timeSend(host), await timeSend(host)]
    const laterStart = await timed(() => start(host))
    await host.quit()
    return { firstStart, firstSend, send, laterStart }
  }

  // Called after all timed starts, so the 500 files aren't there to slow them. A single real chat
  // of ten turns, each answer 2,080 characters long, is copied under 500 names.
  async function timeListing(): Promise<number> {
    const host = await startTestHost(folders, service.url)
    const { sessionPath } = await start(host, service.openAccount('An answer of some length. '.repeat(80)).apiKey)
    for (let turn = 0; turn < TURNS_PER_CHAT; turn++) await host.say('And then?')
    const chat = await readFile(sessionPath ?? '')
    const names = Array.from({ length: STORED_CHATS }, (_, index) => `data/agent/sessions/${index}.jsonl`)
    await folders.write(Object.fromEntries(names.map((name) => [name, chat])))
    return timed(() => host.ask('list', {})).finally(host.quit)
  }

  try {
    const runs: Array<Awaited<ReturnType<typeof timeOneProcess>>> = []
    while (runs.length < RUNS) runs.push(await timeOneProcess())
    // The median of the five runs, each with a new process, so one slow run doesn't move the
    // figure.
    const usual = (figure: keyof (typeof runs)[0]) => median(runs.map((run) => run[figure]))
    return [
      { name: 'assistant: first start, with its process', milliseconds: usual('firstStart'), limit: 1500 },
      { name: 'assistant: a later start', milliseconds: usual('laterStart'), limit: 200 },
      { name: 'assistant: send to request', milliseconds: usual('send'), limit: 100 },
      { name: 'assistant: the same for the first message', milliseconds: usual('firstSend'), limit: 100 },
      { name: `assistant: ${STORED_CHATS} chats listed`, milliseconds: await timeListing(), limit: 1000 },
    ]
  } finally {
    // Reached when a run fails, too, so neither the service nor the folders are left behind.
    service.close()
    await folders.remove()
  }
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now()
  await work()
  return performance.now() - began
}
