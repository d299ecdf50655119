// Tells the interface where the loopback server listens, and which videos it may play there.

import { serviceAddresses } from '@quillmere/core/services.ts'
import { YOUTUBE_VIDEO_ID_PATTERN } from '@quillmere/core/youtube.ts'
import { text } from '../arguments.ts'
import { registerCommand } from '../commands/registry.ts'
import { tr } from '../language.ts'
import { localEndpoint } from '../localServer.ts'

const EMBED_CHECK_TIMEOUT_MS = 5000

registerCommand('get_extension_import_token', {}, () => {
  // Read on every call, since the port is known only once the server listens.
  const endpoint = localEndpoint()
  if (!endpoint) throw new Error(tr('插件导入通道未启动', "Extension import channel isn't running"))
  return JSON.stringify(endpoint)
})

registerCommand('get_youtube_player_url', { videoId: text }, ({ videoId }) => {
  // Checked first, so the id can go into the path below without escaping.
  if (!YOUTUBE_VIDEO_ID_PATTERN.test(videoId)) throw new Error(tr('无效的 YouTube 视频 ID', 'Invalid YouTube video ID'))
  const endpoint = localEndpoint()
  if (!endpoint) throw new Error(tr('本地播放服务未启动', "Local playback service isn't running"))
  return `http://127.0.0.1:${endpoint.port}/youtube/${videoId}`
})

registerCommand('check_youtube_embeddable', { videoId: text }, async ({ videoId }) => {
  if (!YOUTUBE_VIDEO_ID_PATTERN.test(videoId)) {
    throw new Error(tr(`不合法的视频 id: ${videoId}`, `Invalid video ID: ${videoId}`))
  }
  const site = serviceAddresses(process.env).youtube
  // The watch address has its own `?` and `=`. `URLSearchParams` escapes them, so they stay inside
  // the `url` value.
  const query = new URLSearchParams({ url: `${site}/watch?v=${videoId}`, format: 'json' })
  const { status, body } = await fetch(`${site}/oembed?${query}`, {
    signal: AbortSignal.timeout(EMBED_CHECK_TIMEOUT_MS),
  })
  // The status alone decides. Cancelling the unread body releases the connection.
  await body?.cancel()
  // Only 200 and 401 are answers. Another status, such as 404, is thrown, so that a failed check
  // is not taken for a refusal.
  if (status === 200) return true
  if (status === 401) return false
  throw new Error(tr(`探测嵌入权限返回 ${status}`, `Embed permission check returned ${status}`))
})
