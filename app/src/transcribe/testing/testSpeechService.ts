// For tests: a speech-to-text service on loopback, with its object storage and a site that offers podcast episodes.
// It refuses whatever the real one would refuse, and single answers can be replaced.

import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'

/**
 * The routes under /api/ answer 401 unless this key arrives as the bearer token.
 */
export const KEY = 'sk-4f1d09'
export const EPISODE = 'sound of an episode'

/** A status and a body, or a function that writes the response itself. */
type Answer = [status: number, body: unknown] | ((response: ServerResponse) => void)

/**
 * One running service as a test sees it. `requests` and `replaced` are the live objects that the
 * handler uses, so a test may empty or change them between calls.
 */
export interface SpeechService {
  readonly origin: string
  /** The method and path of each request, in order. */
  readonly requests: string[]
  /** Returns the sound of the last task: the uploaded bytes, or the address of an episode. */
  sound(): string | undefined
  /** Answers that replace the usual ones, by method and path. */
  readonly replaced: Map<string, Answer>
  close(): void
}

/**
 * Handed out with the upload credentials. The storage route expects these values back as form
 * fields, in a fixed order.
 */
const POLICY = {
  upload_dir: 'instant/7',
  oss_access_key_id: 'id',
  policy: 'p',
  signature: 's',
  x_oss_object_acl: 'private',
  x_oss_forbid_overwrite: 'true',
}
/**
 * Covers the awkward cases: text with blanks around it, a sentence of blanks only, and one without
 * times or speaker.
 */
const SENTENCES = [
  { text: ' Light bends. ', begin_time: 120, end_time: 900, speaker_id: 0 },
  { text: '  ', begin_time: 900, end_time: 950 },
  { text: '为什么？' },
]

/**
 * All state lives in this call, so each started service begins with no requests, no stored uploads
 * and no sound.
 */
export async function startSpeechService(): Promise<SpeechService> {
  const requests: string[] = []
  const replaced = new Map<string, Answer>()
  const storage = new Map<string, string>()
  let sound: string | undefined
  let polls = 0

  // The handler may use `origin` although it is assigned by this very statement, because a request
  // can arrive only after a caller has learned the address.
  const { origin, close } = await serveOnLoopback(async (request, response) => {
    const { pathname, search } = new URL(request.url ?? '', origin)
    const route = `${request.method} ${pathname}`
    requests.push(route)
    // A replaced route skips `usual` altogether: the request body is not read, no header is
    // checked, and neither `sound` nor `polls` changes. The request is still recorded.
    const answer = replaced.get(route) ?? (await usual(route, search, request.headers, await buffer(request)))
    if (typeof answer === 'function') return answer(response)
    const [status, content] = answer
    response.writeHead(status).end(typeof content === 'string' ? content : JSON.stringify(content))
  })

  async function usual(route: string, search: string, headers: IncomingHttpHeaders, body: Buffer): Promise<Answer> {
    if (headers['user-agent'] !== 'velto/0.1') return [400, { message: 'unknown client' }]
    // The blank before the slash ties the match to the start of the path, since a route reads like
    // `GET /api/v1/uploads`.
    const isOwn = route.includes(' /api/')
    if (isOwn && headers.authorization !== `Bearer ${KEY}`) return [401, { message: `no such key: ${KEY}` }]
    // The key belongs to the speech service alone, so sending it along to the storage or the
    // episode site is an error.
    if (!isOwn && headers.authorization) return [400, 'a key has no business here']

    switch (route) {
      case 'GET /api/v1/uploads':
        if (search !== '?action=getPolicy&model=paraformer-v2') return [400, { message: search }]
        return [200, { data: { ...POLICY, upload_host: `${origin}/storage` } }]
      case 'POST /storage': {
        if (!headers['content-length']) return [411, 'MissingContentLength']
        const form = await new Response(new Uint8Array(body), {
          headers: { 'content-type': headers['content-type'] ?? '' },
        }).formData()
        const file = form.get('file') as File
        storage.set(`oss://${form.get('key')}`, await file.text())
        // With the file gone, the remaining values can be compared as one list. Their order
        // counts, and the `key` field must be the upload folder plus the file's name, as in
        // `instant/7/audio.m4a`.
        form.delete('file')
        const expected = ['id', 'p', 's', 'private', 'true', `instant/7/${file.name}`, '200']
        return String([...form.values()]) === String(expected) ? [200, ''] : [403, String([...form.values()])]
      }
      case 'POST /api/v1/services/audio/asr/transcription': {
        const { model, input } = JSON.parse(body.toString())
        const [address] = input.file_urls
        const isStored = storage.has(address)
        if (headers['x-dashscope-async'] !== 'enable' || model !== 'paraformer-v2')
          return [400, { message: 'not async' }]
        if (isStored !== (headers['x-dashscope-ossresourceresolve'] === 'enable')) return [400, { message: address }]
        sound = storage.get(address) ?? address
        // Makes each new task report RUNNING once before it succeeds.
        polls = 0
        return [200, { output: { task_id: 't1', task_status: 'PENDING' } }]
      }
      case 'GET /api/v1/tasks/t1':
        if (polls++ === 0) return [200, { output: { task_status: 'RUNNING' } }]
        return [200, { output: { task_status: 'SUCCEEDED', results: [{ transcription_url: `${origin}/result` }] } }]
      case 'GET /result':
        // Spreads the sentences over two transcripts, so a reader that takes just the first one
        // would lose the last sentence.
        return [200, { transcripts: [{ sentences: SENTENCES.slice(0, 2) }, { sentences: SENTENCES.slice(2) }] }]
      case 'GET /moved/episode.mp3':
        // The redirect drops the query, so the final address is plain `/episode`.
        return (response) => response.writeHead(302, { location: '/episode' }).end()
      case 'GET /episode':
        return [200, EPISODE]
      default:
        return [404, {}]
    }
  }

  return {
    origin,
    requests,
    replaced,
    // A function, because a plain property would keep the value from the start, which is
    // undefined.
    sound: () => sound,
    close,
  }
}
