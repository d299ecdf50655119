// The interface's view of the relay link, and the code that pairs an outside assistant with this computer.

import type { PairingCode } from '@quillmere/core/bridge/commands.ts'
import { registerCommand } from '../commands/registry.ts'
import { messageWithReason } from '../http.ts'
import { toUiLanguage, tr } from '../language.ts'
import { isRelayMissing, relayBaseUrl, relayIdentity, relayStatus, setLinkLanguage } from '../relay.ts'

/**
 * The limit covers the whole exchange: the signal made from it in `ask` also aborts the reading of
 * the body, not just the wait for the status.
 */
const PAIRING_TIMEOUT_MS = 15_000

registerCommand('relay_status', {}, relayStatus)
registerCommand('relay_set_lang', { lang: toUiLanguage }, ({ lang }) => setLinkLanguage(lang))
registerCommand('relay_request_pairing_code', {}, requestPairingCode)

async function requestPairingCode(): Promise<PairingCode> {
  const identity = relayIdentity()
  // Without an identity there is neither an id nor a secret to send, so the command fails here
  // before any request is made.
  if (!identity) throw new Error(tr('连接 Claude 的服务未启动', "The Claude connection service isn't running"))
  const { status, body } = await ask(`${relayBaseUrl()}/pair/code?device_id=${identity.device_id}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${identity.device_secret}` },
  })
  // `ask` resolves for every HTTP status and rejects only when no complete answer arrives, so
  // refusals must be sorted out here, before the body is parsed.
  if (status === 401) {
    throw new Error(tr('中转服务拒绝了本机身份（401）', "The relay service rejected this device's identity (401)"))
  }
  if (status < 200 || status > 299) {
    throw new Error(tr(`申请配对码失败（HTTP ${status}）`, `Couldn't get a pairing code (HTTP ${status})`))
  }
  const pairing = parsePairing(body)
  if (!pairing) {
    throw new Error(tr('中转服务返回的配对码看不懂', 'The relay service returned an unreadable pairing code'))
  }
  return pairing
}

async function ask(url: string, request: RequestInit): Promise<{ status: number; body: string }> {
  try {
    // The placeholder's name is not even looked up: the settings ask for a code whenever they are opened.
    if (isRelayMissing()) throw new Error('there is no relay service yet')
    const response = await fetch(url, { ...request, signal: AbortSignal.timeout(PAIRING_TIMEOUT_MS) })
    // The body is read inside the `try`, so a connection that breaks halfway gives the same
    // message as one that never opened.
    return { status: response.status, body: await response.text() }
  } catch (error) {
    console.warn('[relay] pairing code request failed:', messageWithReason(error))
    throw new Error(
      tr('连不上中转服务，请检查网络后重试', "Can't reach the relay service. Check your network and try again."),
      { cause: error },
    )
  }
}

function parsePairing(body: string): PairingCode | null {
  try {
    const pairing: PairingCode | null = JSON.parse(body)
    // Valid JSON can still be `null`, hence the `?.`. Only `code` is checked: `{"code":7}` gives
    // null, while other fields pass through unverified.
    return typeof pairing?.code === 'string' ? pairing : null
  } catch {
    return null
  }
}
