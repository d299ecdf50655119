// Says in the user's language why a feed or a site cannot be fetched. What the network reports is meant for developers.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../../../i18n/index.ts'

/** The first that matches counts. */
const REASONS = {
  timeout: /timed? ?-?out/i,
  unknownSite: /ENOTFOUND|EAI_AGAIN|Invalid URL/,
  refused: /ECONNREFUSED/,
  offline: /ENETUNREACH|EHOSTUNREACH|ENETDOWN/,
  badCertificate: /certificate|altnames/i,
  unencrypted: /\bSSL\b|\bTLS\b|EPROTO/i,
  dropped: /ECONNRESET|EPIPE|socket hang up|other side closed/i,
  redirects: /redirect count/i,
  noFeed: /feed format/i,
} as const

type Reason = keyof typeof REASONS

/** An unusual reason is returned as it is reported. */
export function fetchFailureText(error: unknown): string {
  const reason = reasonOf(error)
  return reason ? i18n.t(`feeds:fetchFailure.${reason}`) : messageOf(error)
}

/** Returns whether the site may still be open at an address that begins with "http://". */
export function lacksEncryption(error: unknown): boolean {
  return ['refused', 'unencrypted'].includes(reasonOf(error) ?? '')
}

function reasonOf(error: unknown): Reason | undefined {
  const message = messageOf(error)
  return (Object.keys(REASONS) as Reason[]).find((reason) => REASONS[reason].test(message))
}
