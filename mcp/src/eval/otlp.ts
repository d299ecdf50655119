// Spans in the binary form of the OpenTelemetry protocol, the only one that the collector takes. We write one kind of
// message and read none, which takes less code than a protobuf library and its schema. The numbers are those of
// the fields in the protocol's trace.proto.

import { randomBytes } from 'node:crypto'

export type SpanAttributes = Record<string, string | number>

export interface SpanNode {
  name: string
  /** The start in milliseconds since the epoch. */
  startedAt: number
  endedAt: number
  /** The span's attributes. Numbers are encoded as integers. */
  attributes: SpanAttributes
  children: SpanNode[]
  error?: string | undefined
}

const WIRE = { varint: 0, fixed64: 1, bytes: 2 }
const STATUS = { ok: 1, error: 2 }

/** Returns an `ExportTraceServiceRequest` with the whole tree as one trace. */
export function encodeTraceRequest(root: SpanNode, resource: SpanAttributes): Buffer {
  const spans = encodeSpans(root, randomBytes(16), Buffer.alloc(0))
  return message(1, [message(1, attributes(1, resource)), message(2, spans)])
}

function encodeSpans(node: SpanNode, traceId: Buffer, parentId: Buffer): Buffer[] {
  const spanId = randomBytes(8)
  const status = node.error === undefined ? [count(3, STATUS.ok)] : [text(2, node.error), count(3, STATUS.error)]
  const span = message(2, [
    message(1, [traceId]),
    message(2, [spanId]),
    message(4, [parentId]),
    text(5, node.name),
    time(7, node.startedAt),
    time(8, node.endedAt),
    ...attributes(9, node.attributes),
    message(15, status),
  ])
  return [span, ...node.children.flatMap((child) => encodeSpans(child, traceId, spanId))]
}

function attributes(field: number, values: SpanAttributes): Buffer[] {
  return Object.entries(values).map(([key, value]) =>
    message(field, [text(1, key), message(2, [typeof value === 'string' ? text(1, value) : count(3, value)])]),
  )
}

function message(field: number, parts: readonly Buffer[]): Buffer {
  const body = Buffer.concat(parts)
  return Buffer.concat([tag(field, WIRE.bytes), varint(body.length), body])
}

function text(field: number, value: string): Buffer {
  return message(field, [Buffer.from(value)])
}

function count(field: number, value: number): Buffer {
  return Buffer.concat([tag(field, WIRE.varint), varint(Math.max(0, Math.round(value)))])
}

function time(field: number, ms: number): Buffer {
  const nanoseconds = Buffer.alloc(8)
  nanoseconds.writeBigUInt64LE(BigInt(Math.round(ms)) * 1_000_000n)
  return Buffer.concat([tag(field, WIRE.fixed64), nanoseconds])
}

function tag(field: number, wireType: number): Buffer {
  return varint(field * 8 + wireType)
}

function varint(value: number): Buffer {
  const bytes: number[] = []
  let rest = value
  for (; rest >= 128; rest = Math.floor(rest / 128)) bytes.push((rest % 128) + 128)
  return Buffer.from([...bytes, rest])
}
