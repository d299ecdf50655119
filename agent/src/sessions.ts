// Stored chats: each is one file that the runtime writes. Here they are opened, listed, named and deleted.

import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { SessionManager } from '@earendil-works/pi-coding-agent'
import { attachmentIdsIn } from '@quillmere/core/agent/attachments.ts'
import { splitTrailers } from '@quillmere/core/agent/trailers.ts'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import { attachmentsDir, sessionsDir } from '@quillmere/core/paths.ts'
import { clip, str } from './content.ts'
import { loadAgentRuntime } from './runtime.ts'

export interface ChatSessionInfo {
  path: string
  id: string
  title: string
  created: Date
  modified: Date
  messageCount: number
}

const TITLE_MAX = 40
const UNTITLED: BothLanguages = { zh: '新对话', en: 'New chat' }

export function sessionTitle(name: string | undefined, firstMessage: string, lang: UiLanguage = 'zh'): string {
  const { text, quote, attachments } = splitTrailers(firstMessage)
  return name?.trim() || clip(text || quote?.text || str(attachments[0]?.name), TITLE_MAX) || UNTITLED[lang]
}

/** Returns the stored chats, newest first. Files that hold no chat are left out. */
export async function listSessions(dataDir?: string, lang: UiLanguage = 'zh'): Promise<ChatSessionInfo[]> {
  if (!existsSync(sessionsDir(dataDir))) return []
  const runtime = await loadAgentRuntime(dataDir)
  const sessions = await runtime.SessionManager.listAll(sessionsDir(dataDir))
  return sessions
    .map(({ path, id, name, firstMessage, created, modified, messageCount }) => {
      return { path, id, title: sessionTitle(name, firstMessage, lang), created, modified, messageCount }
    })
    .sort((a, b) => b.modified.getTime() - a.modified.getTime())
}

/** Opens a chat. Its file need not exist: a chat gets its file with its first message. */
export async function openSession(path: string, wikiRoot?: string, dataDir?: string): Promise<SessionManager> {
  const file = assertSessionFile(path, dataDir)
  const runtime = await loadAgentRuntime(dataDir)
  const session = runtime.SessionManager.open(file, sessionsDir(dataDir), wikiRoot)
  mendChain(session)
  return session
}

export async function renameSession(path: string, name: string, dataDir?: string): Promise<void> {
  assertSessionFile(path, dataDir)
  if (!name.trim()) throw new Error('会话名字不能为空')
  const session = await openSession(path, undefined, dataDir)
  session.appendSessionInfo(name.trim())
}

/** Deletes the chat and the attachments of its messages, except for those whose ids are among `sources`. */
export async function deleteSession(path: string, sources: readonly string[], dataDir?: string): Promise<void> {
  const file = assertSessionFile(path, dataDir)
  const ids = attachmentIdsIn(await readFile(file, 'utf8').catch(() => '')).difference(new Set(sources))
  await Promise.all(Array.from(ids, (id) => rm(join(attachmentsDir(dataDir), id), { recursive: true, force: true })))
  await rm(file, { force: true })
}

export function assertSessionFile(path: string, dataDir?: string): string {
  const file = resolve(path)
  if (!file.endsWith('.jsonl') || !liesBelow(sessionsDir(dataDir), file)) throw new Error(`不是助手的会话文件：${path}`)
  return file
}

/**
 * Each entry names the one before it, and the runtime follows these names backwards from the last entry: a damaged line
 * would hide all earlier ones, and a circle would never end. Mends the loaded entries, not the file.
 */
function mendChain(session: SessionManager): void {
  const earlier = new Set<string | null>([null])
  let previous: string | null = null
  for (const entry of session.getEntries()) {
    const isSuperseded = session.getEntry(entry.id) !== entry
    if (isSuperseded) continue
    if (!earlier.has(entry.parentId)) entry.parentId = previous
    earlier.add(entry.id)
    previous = entry.id
  }
}
