// What a failed import is called: in words for the user, and as a short code for programs.

import { i18n } from '../../i18n/index.ts'

/** The database and the system have different words for a full disk. */
export const DISK_FULL = /disk is full|ENOSPC/

/** The first match counts. */
const EXPLANATIONS = [
  [DISK_FULL, 'import:errors.diskFull'],
  [/ENOENT/, 'import:errors.fileNotFound'],
  [/wiki 路径越界|outside the wiki folder/, 'import:errors.outsideWiki'],
  [/UNSUPPORTED_PODCAST_SOURCE/, 'import:errors.unsupportedPodcastSource'],
  [/XIAOYUZHOU_PRIVATE_MEDIA/, 'import:errors.privateEpisode'],
  [/RSS_EPISODE_NOT_FOUND/, 'import:errors.rssEpisodeNotFound'],
  [/AUDIO_NOT_FOUND|ENCLOSURE_NOT_FOUND|RSS_NO_ITEMS|RSS_PARSE_FAILED/, 'import:errors.podcastAudioNotFound'],
  [/ZHIHU_LOGIN_REQUIRED/, 'import:errors.zhihuLoginRequired'],
  [/ZHIHU_RISK_WALL/, 'import:errors.zhihuRiskWall'],
  [/ZHIHU_CHALLENGE_FAILED/, 'import:errors.zhihuChallengeFailed'],
  [/ZHIHU_TIMEOUT/, 'import:errors.zhihuTimeout'],
  [/ZHIHU_/, 'import:errors.zhihuFailed'],
  [/HTTP 40[13]/, 'import:errors.loginRequired'],
  [/HTTP \d+/, 'import:errors.httpFailed'],
  [/fetch failed|signal timed out/, 'import:errors.siteUnreachable'],
  [/READABILITY_FAILED/, 'import:errors.readabilityFailed'],
  [/Unsupported format/, 'import:errors.unsupportedFormat'],
] as const

const IMPORT_ERROR_CODES = [
  'DUPLICATE',
  'ZHIHU_LOGIN_REQUIRED',
  'ZHIHU_RISK_WALL',
  'ZHIHU_CHALLENGE_FAILED',
  'ZHIHU_TIMEOUT',
  'UNSUPPORTED_PODCAST_SOURCE',
  'XIAOYUZHOU_PRIVATE_MEDIA',
  'RSS_EPISODE_NOT_FOUND',
  'AUDIO_NOT_FOUND',
  'ENCLOSURE_NOT_FOUND',
  'RSS_NO_ITEMS',
  'RSS_PARSE_FAILED',
  'READABILITY_FAILED',
  'SCANNED_PDF',
]

/** Returns `fallback` for a message that says nothing a user could act on. */
export function classifyImportError(message: string, fallback: string): string {
  for (const [pattern, text] of EXPLANATIONS) {
    const found = pattern.exec(message)
    if (found) return i18n.t(text, { status: found[0] })
  }
  return fallback
}

export function importErrorCode(message: string): string {
  const code = IMPORT_ERROR_CODES.find((known) => message.includes(known))
  return code ?? /HTTP \d+/.exec(message)?.[0].replace(' ', '_') ?? 'PARSE_FAILED'
}
