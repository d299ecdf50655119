// A trace collector on loopback, which reads the binary requests back into spans.

import { buffer } from 'node:stream/consumers'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'
import { onTestFinished } from 'vitest'

export interface ReceivedSpan {
  name: string
  parent: string | undefined
  attributes: Record<string, string | number>
  error: string | undefined
}

/**
 * Records a trace before answering, so that it is there once the sender sees the 200. A request of
 * another kind gets 415 and records nothing.
 */
export async function startTestCollector() {
  const traces: Array<{ project: unknown; spans: ReceivedSpan[] }> = []
  const { origin, close } = await serveOnLoopback(async (request, response) => {
    const isTrace = request.url === '/v1/traces' && request.headers['content-type'] === 'application/x-protobuf'
    const [resourceSpans] = isTrace ? messages(await buffer(request), 1) : []
    if (resourceSpans) traces.push(traceOf(resourceSpans))
    response.writeHead(resourceSpans ? 200 : 415).end()
  })
  onTestFinished(close)
  return { url: origin, traces }
}

function traceOf(resourceSpans: Buffer) {
  const spans = messages(resourceSpans, 2).flatMap((scope) => messages(scope, 2))
  const nameOf = (span: Buffer) => String(messages(span, 5))
  // Hex text lets ids be compared by content, which `===` on buffers would not do.
  const idOf = (span: Buffer, field: number) => messages(span, field)[0]?.toString('hex')
  const [resource = {}] = messages(resourceSpans, 1).map((message) => attributesOf(message, 1))
  return {
    project: resource['openinference.project.name'],
    spans: spans.map((span) => ({
      name: nameOf(span),
      parent: spans.filter((other) => idOf(other, 2) === idOf(span, 4)).map(nameOf)[0],
      attributes: attributesOf(span, 9),
      error: messages(span, 15).flatMap((status) => messages(status, 2).map(String))[0],
    })),
  }
}

function attributesOf(message: Buffer, field: number): ReceivedSpan['attributes'] {
  const pairs = messages(message, field).map((pair) => {
    // The value of a pair is itself a message, of which the first field counts: a varint stays a
    // number, other kinds become text.
    const [[, value] = []] = messages(pair, 2).flatMap(fieldsOf)
    return [String(messages(pair, 1)), typeof value === 'number' ? value : String(value)]
  })
  return Object.fromEntries(pairs)
}

function messages(message: Buffer, field: number): Buffer[] {
  return fieldsOf(message).flatMap(([number, value]) => (number === field && typeof value !== 'number' ? [value] : []))
}

/**
 * Splits a protobuf message into its fields without a schema. Nested messages stay buffers until a
 * caller splits them in turn.
 */
function fieldsOf(message: Buffer): Array<[field: number, value: Buffer | number]> {
  const fields: Array<[number, Buffer | number]> = []
  let at = 0
  function varint(): number {
    const byte = message.readUInt8(at++)
    // Each byte holds seven bits, lowest first, and 128 or more means that another follows: the
    // bytes 252 and 7 give 124 + 128 * 7 = 1020.
    return byte < 128 ? byte : byte - 128 + 128 * varint()
  }
  while (at < message.length) {
    const tag = varint()
    // The tag's lowest three bits give the kind, the rest the field number: 42 is field 5 with a
    // length before its bytes. Kinds other than 0 and 2 are taken as 8 bytes wide.
    const length = tag % 8 === 2 ? varint() : 8
    fields.push([tag >> 3, tag % 8 === 0 ? varint() : message.subarray(at, at + length)])
    // For kind 0, `varint` has already moved `at` past the value.
    if (tag % 8 !== 0) at += length
  }
  return fields
}
