// For tests: the assistant's real process on a data folder and a wiki of its own, spoken to as the main process does.

import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { AgentEvent, HostMessage, HostOperation, HostOperations } from '@quillmere/core/agent/protocol.ts'
import { openAppDb } from '@quillmere/core/db/node.ts'
import { WIKI_ROOT_KEY } from '@quillmere/core/wiki/folders.ts'

/** `home` is the user's home folder, and holds the other two. */
export interface TestFolders {
  home: string
  dataDir: string
  wikiRoot: string
  /** Writes the files, whose paths are relative to `home`. */
  write(files: Record<string, string | Uint8Array>): Promise<void>
  setSetting(key: string, value: string): Promise<void>
  remove(): Promise<void>
}

export interface TestHost {
  process: ChildProcess
  ask<Op extends HostOperation>(op: Op, fields: HostOperations[Op]['fields']): Promise<HostOperations[Op]['result']>
  /** Waits for an event of this type. Returns all events since the last call, up to and including that one. */
  eventsUntil(type: AgentEvent['type']): Promise<AgentEvent[]>
  /** Sends a message and returns the events of its turn, without the one that confirms the message. */
  say(text: string, extras?: Partial<HostOperations['send']['fields']>): Promise<AgentEvent[]>
  quit(): Promise<void>
}

export async function makeTestFolders(): Promise<TestFolders> {
  const home = await realpath(await mkdtemp(join(tmpdir(), 'quillmere-host-')))
  const folders: TestFolders = {
    home,
    dataDir: join(home, 'data'),
    wikiRoot: join(home, 'wiki'),
    async write(files) {
      for (const [path, content] of Object.entries(files)) {
        await mkdir(dirname(join(home, path)), { recursive: true })
        await writeFile(join(home, path), content)
      }
    },
    async setSetting(key, value) {
      const db = await openAppDb(folders.dataDir)
      await db.execute('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', [key, value])
      db.close()
    },
    remove: () => rm(home, { recursive: true, force: true }),
  }
  await Promise.all([mkdir(folders.dataDir), mkdir(folders.wikiRoot)])
  await folders.setSetting(WIKI_ROOT_KEY, folders.wikiRoot)
  return folders
}

/** The application counts as closed unless `env` names its port. */
export async function startTestHost(folders: TestFolders, chatUrl: string, env: NodeJS.ProcessEnv = {}) {
  const child = fork(join(import.meta.dirname, '..', 'main.ts'), {
    execArgv: [],
    env: {
      ...process.env,
      HOME: folders.home,
      QUILLMERE_DATA_DIR: folders.dataDir,
      QUILLMERE_DEEPSEEK_URL: chatUrl,
      DEEPSEEK_API_KEY: '',
      VELTO_APP_PORT: '1',
      ...env,
    },
  })
  const exited = once(child, 'exit')
  const events: AgentEvent[] = []
  const replies = new Map<number, PromiseWithResolvers<never>>()
  await once(child, 'message')
  child.on('message', (message: HostMessage) => {
    if (message.type === 'event') events.push(message.event)
    if (message.type !== 'reply') return
    const reply = replies.get(message.reqId)
    if (message.ok) reply?.resolve(message.result as never)
    else reply?.reject(Object.assign(new Error(message.error), { code: message.code }))
  })

  const host: TestHost = {
    process: child,
    ask(op, fields) {
      const reply = Promise.withResolvers<never>()
      replies.set(replies.size + 1, reply)
      child.send({ reqId: replies.size, request: { ...fields, op } })
      return reply.promise
    },
    async eventsUntil(type) {
      while (!events.some((event) => event.type === type)) await once(child, 'message')
      return events.splice(0, events.findIndex((event) => event.type === type) + 1)
    },
    async say(text, extras) {
      await host.ask('send', { text, attachments: [], ...extras })
      return (await host.eventsUntil('done')).filter(({ type }) => type !== 'message_taken')
    },
    async quit() {
      child.kill()
      await exited
    },
  }
  return host
}
