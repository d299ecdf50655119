// Loads the agent runtime, once and only when it is needed: that takes about a second. Other files import only its
// types, since it reads its switches from the environment as it loads.

import { delimiter, dirname, join } from 'node:path'
import { piAgentDir } from '@quillmere/core/paths.ts'

export type AgentRuntime = Awaited<ReturnType<typeof load>>

export const DEFAULT_SKILLS_DIR = process.env.VELTO_SKILLS_DIR?.trim() || join(import.meta.dirname, '..', 'skills')

let loaded: Promise<AgentRuntime> | undefined

export function loadAgentRuntime(dataDir?: string): Promise<AgentRuntime> {
  loaded ??= load(dataDir)
  return loaded
}

async function load(dataDir?: string) {
  Object.assign(process.env, {
    PI_CODING_AGENT_DIR: piAgentDir(dataDir),
    PI_OFFLINE: '1',
    PI_TELEMETRY: '0',
    PI_SKIP_VERSION_CHECK: '1',
  })
  const [runtime, { InMemoryCredentialStore }] = await Promise.all([
    import('@earendil-works/pi-coding-agent'),
    import('@earendil-works/pi-ai'),
    // The runtime would load the models' client only at the first message, which would wait for it.
    import('@earendil-works/pi-ai/api/openai-completions'),
    putRipgrepOnPath(),
  ])
  return { ...runtime, InMemoryCredentialStore }
}

/** The runtime's grep looks for the program there. */
async function putRipgrepOnPath(): Promise<void> {
  try {
    const { rgPath } = await import('@vscode/ripgrep')
    process.env.PATH = [dirname(rgPath), process.env.PATH].filter(Boolean).join(delimiter)
  } catch {
    // None is shipped for this platform. The user may have one; otherwise the model gets no grep.
  }
}
