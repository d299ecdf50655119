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
    // The client is loaded now, since the first message would otherwise wait for it.
    import('@earendil-works/pi-ai/api/openai-completions'),
    putRipgrepOnPath(),
  ])
  return { ...runtime, InMemoryCredentialStore }
}

/** The runtime's grep tool looks for ripgrep on the PATH. */
async function putRipgrepOnPath(): Promise<void> {
  try {
    const { rgPath } = await import('@vscode/ripgrep')
    process.env.PATH = [dirname(rgPath), process.env.PATH].filter(Boolean).join(delimiter)
  } catch {
    // The package has no program for this platform. If the user has not installed ripgrep, the model gets no grep tool.
  }
}
