// One chat with the model, from its start until it is closed: messages go in, events come out.

import { readFile } from 'node:fs/promises'
import type { ImageContent } from '@earendil-works/pi-ai'
import type { AgentSession } from '@earendil-works/pi-coding-agent'
import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type { AgentEvent, ChatQuote, HostStartOptions, PageChange } from '@quillmere/core/agent/protocol.ts'
import { formatAttachmentBlock, formatQuoteBlock } from '@quillmere/core/agent/trailers.ts'
import { openAppDb } from '@quillmere/core/db/node.ts'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { realPathOf } from '@quillmere/core/files/realPathOf.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import { createNodeToolDeps, readWikiRootFromDb } from '@quillmere/core/node/toolDeps.ts'
import { attachmentsDir } from '@quillmere/core/paths.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { callApp, isAppRunning } from '@quillmere/mcp/appBridge.ts'
import type { ToolPorts } from '@quillmere/mcp/dispatch.ts'
import { translateEvent } from './events.ts'
import { DEFAULT_MODEL, findModel, MissingApiKeyError, readDeepseekKey } from './models.ts'
import { dropRefusedTry } from './refusedTry.ts'
import { createRuntimeSession } from './runtimeSession.ts'
import { createWaits } from './waits.ts'

export interface VeltoAgent {
  readonly session: AgentSession
  readonly wikiRoot: string
  /** The interface's language at the start of the chat. */
  readonly lang: UiLanguage
  readonly model: string
  readonly tools: readonly string[]
  subscribe(listener: (event: AgentEvent) => void): () => void
  /** Resolves when the turn ends. A message that is sent during a turn steers that turn. */
  send(text: string, attachments?: readonly AgentAttachment[], quote?: ChatQuote): Promise<void>
  /** Stops the turn. Messages that the model has not seen yet are dropped. */
  stop(): Promise<void>
  answer(id: string, value: unknown): void
  setModel(id: string): Promise<void>
  /** Ends a running command at once. Resolves when the chat will write nothing more. */
  dispose(): Promise<void>
}

interface DefaultPorts {
  ports: ToolPorts
  wikiRoot(): Promise<string | null>
  close(): void
}

const NO_WIKI_FOLDER: BothLanguages = {
  zh: '还没有设置 wiki 目录：请先在 app 里选好 wiki 文件夹。',
  en: 'No wiki folder has been chosen yet. Choose one in the app first.',
}

type AgentOptions = Omit<HostStartOptions, 'keys'>

export async function createVeltoAgent(options: AgentOptions): Promise<VeltoAgent> {
  const outside = await openDefaultPorts()
  try {
    return await createAgentOn(outside, options)
  } catch (error) {
    outside.close()
    throw error
  }
}

export async function openDefaultPorts(dataDir?: string): Promise<DefaultPorts> {
  const db = await openAppDb(dataDir, { migrate: false })
  return {
    ports: { deps: createNodeToolDeps(db), isAppRunning, callApp },
    wikiRoot: () => readWikiRootFromDb(db),
    close: () => db.close(),
  }
}

async function createAgentOn(outside: DefaultPorts, options: AgentOptions): Promise<VeltoAgent> {
  const { ports } = outside
  const lang = await ports.deps.uiLanguage()
  const chosenRoot = await outside.wikiRoot()
  if (!chosenRoot) throw new Error(NO_WIKI_FOLDER[lang])
  const wikiRoot = realPathOf(chosenRoot)
  const apiKey = options.apiKey || (await readDeepseekKey())
  if (!apiKey) throw new MissingApiKeyError()
  let model = options.model ?? DEFAULT_MODEL

  const listeners = new Set<(event: AgentEvent) => void>()
  function emit(event: AgentEvent): void {
    for (const listener of listeners) listener(event)
  }
  const waits = createWaits(emit)
  const onLateChange = (change: PageChange) => emit({ type: 'page_change', change })
  const session = await createRuntimeSession({ ...options, model, apiKey, wikiRoot, lang, ports, waits, onLateChange })
  const unsubscribe = session.subscribe((event) => {
    translateEvent(event).forEach(emit)
    if (event.type !== 'agent_settled') return
    const { tokens, cost } = session.getSessionStats()
    emit({ type: 'done', aborted: event.aborted, tokens: tokens.total, cost })
  })

  // The runtime ignores an abort while it prepares a turn. So a message keeps this queue busy until its turn runs,
  // and Stop until the turn has ended.
  const inOrder = serialQueue()

  async function abort(): Promise<void> {
    session.clearQueue()
    waits.dismissAll()
    await session.abort()
  }

  return {
    session,
    wikiRoot,
    lang,
    get model() {
      return model
    },
    tools: session.getActiveToolNames(),
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    async send(text, attachments = [], quote) {
      const { turn } = await inOrder(async () => {
        const kept = attachments.filter(({ path }) => liesBelow(realPathOf(attachmentsDir()), realPathOf(path)))
        const images = await Promise.all(kept.filter(({ kind }) => kind === 'image').map(readImage))
        const accepted = Promise.withResolvers<unknown>()
        const message = text + formatQuoteBlock(quote, lang) + formatAttachmentBlock(kept, lang)
        if (!session.isStreaming) dropRefusedTry(session, message)
        const turn = session.prompt(message, {
          images,
          streamingBehavior: 'steer',
          // With templates, a message that begins with "/skill:" would be replaced by the skill.
          expandPromptTemplates: false,
          preflightResult: accepted.resolve,
        })
        await Promise.race([accepted.promise, turn])
        return { turn }
      })
      await turn
    },
    stop() {
      // A message may be waiting for the chat to be summarised first, which takes as long as an answer.
      session.abortCompaction()
      return inOrder(abort)
    },
    answer: waits.answer,
    async setModel(id) {
      await session.setModel(findModel(session.modelRuntime, id))
      model = id
    },
    async dispose() {
      unsubscribe()
      listeners.clear()
      // The turn is aborted now, since the process may be ending, and once more after the messages that are still in
      // the queue.
      await Promise.all([abort(), inOrder(abort)])
      session.dispose()
      outside.close()
    },
  }
}

async function readImage({ path, mime }: AgentAttachment): Promise<ImageContent> {
  return { type: 'image', data: await readFile(path, 'base64'), mimeType: mime || 'image/png' }
}
