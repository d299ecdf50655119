// For tests: a stand-in for every site and service of the web, on loopback.

import { type ServiceAddresses, type ServiceName, serviceAddresses } from '@quillmere/core/services.ts'

/** A string is the HTML of a page. After null, the request is never answered. */
export type Answer =
  string | [status: number, type: string, body?: string | Uint8Array, headers?: Record<string, string>] | null

const NOT_FOUND: Answer = [404, 'text/html', 'Not here']

interface Request {
  url: string
  headers: Record<string, string>
}

export interface TestSite {
  origin: string
  /** The answers by path. Any other path is answered with 404. */
  answers: Record<string, Answer | ((request: Request) => Answer | Promise<Answer>)>
  requests: Request[]
  /**
   * Returns the addresses of services as the main process hands them to the page, with `names` leading to this site.
   */
  services(...names: ServiceName[]): ServiceAddresses
  close(): void
}

export async function openTestSite(): Promise<TestSite> {
  // The module's name is a variable, so that Node's types stay out of the interface's.
  const httpModule = 'node:http'
  const { createServer } = await import(httpModule)
  // biome-ignore lint/suspicious/noExplicitAny: Node's own
  const server = createServer(async (request: any, response: any) => {
    site.requests.push(request)
    const { [request.url as string]: entry = NOT_FOUND } = site.answers
    const answer = typeof entry === 'function' ? await entry(request) : entry
    if (answer === null) return
    const [status, type, body, headers] =
      typeof answer === 'string' ? [200, 'text/html; charset=utf-8', answer] : answer
    response.writeHead(status, { ...(type ? { 'Content-Type': type } : {}), ...headers }).end(body)
  })
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${server.address().port}`
  const site: TestSite = {
    origin,
    answers: {},
    requests: [],
    services: (...names) => ({ ...serviceAddresses(), ...Object.fromEntries(names.map((name) => [name, origin])) }),
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
  return site
}
