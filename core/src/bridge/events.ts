// Every event that the main process pushes to the interface, with its payload.

import type { AgentEvent } from '../agent/protocol.ts'
import type { HistoryState } from '../wiki/folderProtocol.ts'
import type { TranscribeProgress } from './transcription.ts'

/** The link through which an outside assistant reaches the application. */
export interface RelayStatus {
  state: 'disconnected' | 'connecting' | 'connected'
  /** The start of this state, in milliseconds since the epoch. */
  since: number
}

/** A call of one of the tools from another process. The interface answers with the command `mcp_tool_result`. */
export interface ToolCall {
  id: number
  method: 'tools/call' | 'tools/list'
  /** The tool's name. Empty to ask for the list of tools. */
  tool: string
  args: Record<string, unknown>
}

/** A web page that the browser extension captured. */
export interface CapturedPage {
  url: string
  title: string
  /** May be empty for the page of a video. */
  html: string
  /** `siteName` and `capturedAt` have not been checked. */
  siteName: unknown
  capturedAt: unknown
}

export interface Events {
  'agent-event': AgentEvent
  'mcp-tool-call': ToolCall
  'extension-import': CapturedPage
  'relay-status': RelayStatus
  'transcribe-progress': TranscribeProgress
  /** One `CaptureProgress`, as the page has encoded it. */
  'zhihu-fetch-progress': string
  /** A commit in the wiki folder failed. */
  'wiki-not-committed': HistoryState
  'update-progress': { downloaded: number; total: number }
}

export type EventName = keyof Events
