// A form that ends with one file, read from the disk no faster than the network takes it. The web client's own form
// would pull the whole file into memory, and an hour of speech can have more than a hundred megabytes.

import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { Readable } from 'node:stream'

export async function fileForm(fields: Readonly<Record<string, string>>, filePath: string): Promise<RequestInit> {
  const boundary = `form-${randomUUID()}`
  const part = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  const before = Buffer.from(
    [
      ...Object.entries(fields).map(([name, value]) => `${part(name)}\r\n\r\n${value}\r\n`),
      `${part('file')}; filename="${basename(filePath)}"\r\nContent-Type: application/octet-stream\r\n\r\n`,
    ].join(''),
  )
  const after = Buffer.from(`\r\n--${boundary}--\r\n`)
  const { size } = await stat(filePath)

  async function* body() {
    yield before
    yield* createReadStream(filePath)
    yield after
  }
  return {
    method: 'POST',
    headers: {
      'Content-Type': `multipart/form-data; boundary=${boundary}`,
      'Content-Length': String(before.length + size + after.length), // the storage refuses a form of unknown length
    },
    body: Readable.toWeb(Readable.from(body())),
    duplex: 'half',
  } as RequestInit
}
