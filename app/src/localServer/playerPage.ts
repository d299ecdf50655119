// The page that plays a video inside the interface. It exists because the video site wants an embedding page with a
// web address. The page holds no script and no secret.

import type { ServerResponse } from 'node:http'
import { serviceAddresses } from '@quillmere/core/services.ts'
import { YOUTUBE_VIDEO_ID_PATTERN } from '@quillmere/core/youtube.ts'
import { tr } from '../language.ts'

const REFERRER_POLICY = 'strict-origin-when-cross-origin'

export function sendPlayerPage(videoId: string, response: ServerResponse): void {
  if (!YOUTUBE_VIDEO_ID_PATTERN.test(videoId)) {
    response.writeHead(400, { 'Content-Type': 'text/plain' }).end('Invalid video id')
    return
  }
  const site = serviceAddresses(process.env).youtube
  const headers = {
    'Content-Type': 'text/html; charset=utf-8',
    'Referrer-Policy': REFERRER_POLICY,
    'X-Content-Type-Options': 'nosniff',
    'Content-Security-Policy': `default-src 'none'; style-src 'unsafe-inline'; frame-src ${site}`,
  }
  response.writeHead(200, headers).end(playerPage(`${site}/embed/${videoId}`))
}

const playerPage = (source: string) => `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="referrer" content="${REFERRER_POLICY}">
<meta name="viewport" content="width=device-width,initial-scale=1">
<title>YouTube</title>
<style>html,body,iframe{width:100%;height:100%;margin:0;border:0;overflow:hidden;background:#000}</style>
</head>
<body>
<iframe title="${tr('YouTube 视频', 'YouTube video')}" src="${source}" referrerpolicy="${REFERRER_POLICY}"
  allow="autoplay; encrypted-media; picture-in-picture; fullscreen" allowfullscreen></iframe>
</body>
</html>
`
