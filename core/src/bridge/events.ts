// Every event that the main process pushes to the interface, with its payload.

import type { AgentEvent } from '../agent/protocol.ts'
import type { HistoryState } from '../wiki/folderProtocol.ts'
import type { TranscribeProgress } from './transcription.ts'

/** The link through which an outside assistant reaches the application. */
export interface RelayStatus {
  state: 'disconnected' | 'connecting' | 'connected'
  /** When that began, in milliseconds since the epoch. */
  since: number
}

/** A call from outside of one of the interface's tools. It is answered with the command `mcp_tool_result`. */
export interface ToolCall {
  id: number
  method: 'tools/call' | 'tools/list'
  /** Empty for the list of tools. */
  tool: string
  args: Record<string, unknown>
}

/** A page as the browser extension saw it. */
export interface ExtensionPayload {
  url: string
  title: string
  /** May be empty for the page of a video. */
  html: string
  /** These two come unchecked. */
  siteName: unknown
  capturedAt: unknown
}

export interface Events {
  'agent-event': AgentEvent
  'mcp-tool-call': ToolCall
  'extension-import': ExtensionPayload
  'relay-status': RelayStatus
  'transcribe-progress': TranscribeProgress
  /** One `CaptureProgress`, as the page has encoded it. */
  'zhihu-fetch-progress': string
  /** The wiki folder's git did not take a commit. */
  'wiki-not-committed': HistoryState
  'update-progress': { downloaded: number; total: number }
}

export type EventName = keyof Events
