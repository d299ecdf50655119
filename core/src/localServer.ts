// Ports and time limits that the application's loopback server shares with its callers in other processes.

/** The server takes the first free port; callers look for it in the same order. */
export const PORT_CANDIDATES: readonly number[] = [17872, 17873, 17874, 17875, 17876]

/** Returns how long the interface may take to answer a tool call: sources are imported while the caller waits. */
export function callTimeoutMs(tool: string): number {
  return tool === 'manage_topics' ? 225_000 : 120_000
}
