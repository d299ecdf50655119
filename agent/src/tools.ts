// The application's six tools, in the form in which the runtime takes them.

import type { ToolDefinition } from '@earendil-works/pi-coding-agent'
import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import { toolDefs } from '@quillmere/core/tools/defs/catalogue.ts'
import type { ToolDef } from '@quillmere/core/tools/defs/definition.ts'
import { LOCAL_MCP_TOOLS } from '@quillmere/core/tools/defs/toolNames.ts'
import { execute, type ToolPorts } from '@quillmere/mcp/dispatch.ts'
import { asRecord } from './content.ts'
import { cardsOf, pageChangesOf } from './pageChanges.ts'

/** Called for each page that a call changes after Stop, when the runtime no longer accepts the call's result. */
export type OnLateChange = (change: PageChange) => void

/** The tools that only read. The others run one after another. */
const PARALLEL_TOOLS = LOCAL_MCP_TOOLS

const STOPPED_WAITING: BothLanguages = {
  zh: '用户点了停止，不再等这次调用的结果。它可能仍会在后台完成：重做之前先查一下是否已经生效。',
  en: 'The user pressed Stop, so the result of this call was not awaited. The call may still finish in the background: check whether it took effect before doing it again.',
}

export function createVeltoTools(lang: UiLanguage, ports: ToolPorts, onLateChange: OnLateChange): ToolDefinition[] {
  return toolDefs(lang).map((definition) => toRuntimeTool(definition, ports, lang, onLateChange))
}

export function toRuntimeTool(
  definition: ToolDef,
  ports: ToolPorts,
  lang: UiLanguage,
  onLateChange: OnLateChange,
): ToolDefinition {
  const { name, description, inputSchema } = definition
  return {
    name,
    label: name,
    description,
    parameters: inputSchema,
    executionMode: PARALLEL_TOOLS.includes(name) ? 'parallel' : 'sequential',
    async execute(_callId, parameters, signal) {
      // A briefing's header records who wrote it, whatever the model sends.
      const args = { ...asRecord(parameters), ...(name === 'edit_page' && { generator: 'builtin' }) }
      const call = execute(name, args, ports).then((result) => {
        const details = { tool: name, result, pageChanges: pageChangesOf(name, args, result) }
        if (signal?.aborted) cardsOf(details).forEach(onLateChange)
        return details
      })
      const details = await unlessStopped(call, signal, lang).catch((error) => {
        throw error instanceof Error ? error : new Error(`调用失败：${String(error)}`)
      })
      const { result } = details
      return {
        content: [{ type: 'text', text: typeof result === 'string' ? result : JSON.stringify(result ?? null) }],
        details,
      }
    },
  }
}

/** A call cannot be taken back from the application, and may last minutes: Stop only ends the wait for it. */
function unlessStopped<T>(call: Promise<T>, signal: AbortSignal | undefined, lang: UiLanguage): Promise<T> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error(STOPPED_WAITING[lang]))
    if (signal?.aborted) giveUp()
    signal?.addEventListener('abort', giveUp)
    call.then(resolve, reject).finally(() => signal?.removeEventListener('abort', giveUp))
  })
}
