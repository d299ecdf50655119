// The interface's only way to the assistant. Each command hands one request to the assistant's process.

import type { AgentAttachment, AttachmentKind } from '@quillmere/core/agent/attachments.ts'
import type { ChatQuote } from '@quillmere/core/agent/protocol.ts'
import { getApiKey } from '@quillmere/core/keychain/keychain.ts'
import { sourceAttachmentIds } from '../agentAttachments.ts'
import { call, isAgentRunning } from '../agentHost.ts'
import { anything, type Check, flag, list, number, optional, record, text } from '../arguments.ts'
import { failInUiLanguage } from './keys.ts'
import { registerCommand } from './registry.ts'

/**
 * The check lets any text through as `kind`; the cast only satisfies the type. Fields not named
 * here are dropped before the request is sent.
 */
const attachment = record<AgentAttachment>({
  id: text,
  kind: text as Check<AttachmentKind>,
  name: text,
  size: number,
  path: text,
  mime: optional(text),
  textPath: optional(text),
})
/**
 * `source` passes unchecked, in whatever shape the page gives it.
 */
const quote = record<ChatQuote>({ text, truncated: optional(flag), source: anything })

registerCommand('agent_prepare', {}, () => call('prepare', {}))

registerCommand(
  'agent_start',
  { open: optional(text), model: optional(text), allowBash: optional(flag) },
  ({ open, model, allowBash = false }) =>
    call('start', async () => {
      // Reading the keys inside the function passed to `call` gives the start its place in the
      // queue at once. A send issued right after it therefore cannot overtake it while the
      // keychain is read.
      const keys = await handedKeys()
      return { options: { session: open ? { open } : 'new', model, apiKey: keys.deepseek, keys, allowBash } }
    }),
)

registerCommand(
  'agent_send',
  { text: optional(text), attachments: optional(list(attachment)), quote: optional(quote) },
  ({ text = '', attachments = [], quote }) => call('send', { text, attachments, quote }),
)

// A missing value becomes null, because a field that is undefined would be lost in the message to
// the process.
registerCommand('agent_answer', { id: text, value: anything }, ({ id, value = null }) => call('answer', { id, value }))

registerCommand('agent_set_model', { model: text }, ({ model }) => call('setModel', { model }))

registerCommand('agent_list_sessions', {}, () => call('list', {}))

registerCommand('agent_rename_session', { path: text, name: optional(text) }, ({ path, name = '' }) =>
  call('rename', { path, name }),
)

registerCommand('agent_delete_session', { path: text }, ({ path }) =>
  call('delete', async () => ({ path, sources: await sourceAttachmentIds() })),
)

// Nothing has to be stopped or closed without a running process, and none is started for it.
registerCommand('agent_stop', {}, () => (isAgentRunning() ? call('stop', {}) : null))
registerCommand('agent_close', {}, () => (isAgentRunning() ? call('close', {}) : null))

/** Returns the API keys that the user has entered. */
async function handedKeys(): Promise<Record<string, string>> {
  const read = (provider: string) => getApiKey(provider).catch(failInUiLanguage)
  // The `siliconflow-proxy` key counts only when there is no `siliconflow` key, and it is handed
  // on under the name `siliconflow`.
  const keys = {
    deepseek: await read('deepseek'),
    siliconflow: (await read('siliconflow')) || (await read('siliconflow-proxy')),
  }
  // Providers without a key are left out. With nothing but a proxy key the result has the single
  // entry `siliconflow`, and `agent_start` then sends an undefined `apiKey`.
  return Object.fromEntries(Object.entries(keys).filter(([, key]) => key))
}
