// Calls a tool in the running application, over its loopback server. Port and token are looked up at every call, so
// an application that has restarted is found again. Every failure is a text for the model, in Chinese only.

import { readFile } from 'node:fs/promises'
import { callTimeoutMs, PORT_CANDIDATES } from '@quillmere/core/localServer.ts'
import { extensionTokenPath } from '@quillmere/core/paths.ts'
import type { ToolArgs } from '@quillmere/core/tools/args.ts'

const PING_TIMEOUT_MS = 1500
/** We wait longer than the main process, so that its own answer to a time-out arrives first. */
const GRACE_MS = 5000

const NOT_RUNNING = new Map([
  ['manage_feeds', 'manage_feeds 用不了：发现订阅地址、首次拉取与删源都要由 app 去做，这些都只能在 app 内完成。'],
  ['manage_topics', 'manage_topics 用不了：导入链接要 app 抓取解析，归类与改主题文件也都在 app 内完成。'],
  ['edit_page', 'edit_page 用不了：写 wiki 文件、刷新索引与 git 提交都在 app 内完成。'],
  ['check_feeds', 'check_feeds 这一次没能让 app 去拉新。'],
  ['browse_topics', 'browse_topics 本该直接读本地库、不需要 app；走到这里说明接线有问题，'],
])
const READONLY_STILL_WORKS =
  '（读的两件 check_feeds / browse_topics 与写信息速递的 edit_page（action=create、kind=速递）不受影响，app 关着也能用；check_feeds 这时只读库、不拉新，browse_topics 的 map 要 app 开着。）'
const NO_TOKEN =
  '读不到 Quillmere 的插件 token（app data 目录下的 extension_token.txt）。请先在 app 里打开一次「设置 → API 设置」让通道生成 token。'
const WRONG_TOKEN = 'token 不对：app 重新生成过 token，请重启 quillmere-mcp 让它重读。'

export class AppBridgeError extends Error {
  override name = 'AppBridgeError'
}

export function appNotRunning(tool: string): string {
  const reason = NOT_RUNNING.get(tool) ?? `工具「${tool}」用不了：它要由 app 执行。`
  return `Quillmere app 未在运行，${reason}请让用户打开 Quillmere app 后重试。${READONLY_STILL_WORKS}`
}

/** If the application has named its port in the environment, only that one is tried. */
export async function discoverApp(): Promise<number | null> {
  const named = Number(process.env.VELTO_APP_PORT)
  for (const port of named ? [named] : PORT_CANDIDATES) if (await answersPing(port)) return port
  return null
}

export async function isAppRunning(): Promise<boolean> {
  return (await discoverApp()) !== null
}

async function answersPing(port: number): Promise<boolean> {
  try {
    const response = await fetch(`http://127.0.0.1:${port}/ping`, { signal: AbortSignal.timeout(PING_TIMEOUT_MS) })
    await response.body?.cancel()
    return response.ok
  } catch {
    // No application listens on this port.
    return false
  }
}

/** Returns the token, or an empty text when the file cannot be read. */
export async function readToken(): Promise<string> {
  return (await readFile(extensionTokenPath(), 'utf8').catch(() => '')).trim()
}

export function timeoutFor(tool: string): number {
  return callTimeoutMs(tool) + GRACE_MS
}

/** Returns the tool's result or throws an `AppBridgeError`, which keeps the message of an error in the tool. */
export async function callApp(tool: string, args: ToolArgs, timeoutMs = timeoutFor(tool)): Promise<unknown> {
  const port = await discoverApp()
  if (port === null) throw new AppBridgeError(appNotRunning(tool))
  const token = await readToken()
  if (!token) throw new AppBridgeError(NO_TOKEN)

  const signal = AbortSignal.timeout(timeoutMs)
  const { status, text } = await post(port, token, JSON.stringify({ tool, args }), signal).catch(() => {
    throw new AppBridgeError(signal.aborted ? timeoutText(tool, timeoutMs) : appNotRunning(tool))
  })
  if (status === 401) throw new AppBridgeError(WRONG_TOKEN)
  const reply = parseReply(text, status)
  if (reply?.ok === true) return reply.result ?? null
  throw new AppBridgeError(String(reply?.error ?? `Quillmere 返回 HTTP ${status}`))
}

async function post(port: number, token: string, body: string, signal: AbortSignal) {
  const headers = { 'Content-Type': 'application/json', 'X-Import-Token': token }
  const response = await fetch(`http://127.0.0.1:${port}/mcp/call`, { method: 'POST', headers, body, signal })
  return { status: response.status, text: await response.text() }
}

function parseReply(text: string, status: number): { ok?: unknown; result?: unknown; error?: unknown } | null {
  try {
    return JSON.parse(text)
  } catch {
    throw new AppBridgeError(`Quillmere 返回了无法解析的应答（HTTP ${status}）。`)
  }
}

function timeoutText(tool: string, timeoutMs: number): string {
  if (tool === 'manage_topics') return '导入仍在后台进行，稍后在主题页查看结果。'
  return `工具「${tool}」等待 Quillmere 应答超时（超过 ${Math.round(timeoutMs / 1000)} 秒）。`
}
