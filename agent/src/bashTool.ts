// The runtime's tool for shell commands. A command gets no key, and nothing that it starts outlives this process.

import type { ToolDefinition } from '@earendil-works/pi-coding-agent'
import { KEY_VARIABLE } from './models.ts'
import type { AgentRuntime } from './runtime.ts'

/**
 * The runtime ends only a command that it still waits for, and cannot when this process is killed. So each command
 * first starts a watcher, which ends the command's process group (`-$$`) once this process (`$PPID`) is gone.
 * `set -m` puts the watcher outside that group, so it can tell when the group is empty, and leaves then.
 */
const WATCHER =
  '(set -m; (while kill -0 $PPID; do kill -0 -$$ || exit; sleep 0.5; done; kill -9 -$$) &) >/dev/null 2>&1'

export function bashTool(runtime: AgentRuntime, cwd: string): ToolDefinition {
  return runtime.createBashToolDefinition(cwd, {
    // Windows has no process groups, and its shell does not know our process.
    ...(process.platform !== 'win32' && { commandPrefix: WATCHER }),
    spawnHook: ({ env: { [KEY_VARIABLE]: _key, ...env }, ...command }) => ({ ...command, env }),
  }) as ToolDefinition
}
