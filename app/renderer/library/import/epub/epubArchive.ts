// Reads single files out of an EPUB, which is a ZIP archive, so that a huge book opens as fast as a small one. Books
// come from strangers: the sizes that an archive states are checked, and unpacking stops at a limit.

import { encodingOf } from '@quillmere/core/decodeText.ts'
import { type BookSource, readPart } from '../source.ts'

const MAX_ENTRIES = 50_000
/** No page of a book comes near this size, and unpacking so much does not stop the window for long. */
const MAX_FILE_BYTES = 32 * 2 ** 20
/** The limit for all files together that are read through one opened archive. */
const MAX_TOTAL_BYTES = 2 ** 30
/** One packed byte can unpack to a thousand, so the unpacked length is checked after each piece of this size. */
const PACKED_PIECE_BYTES = 2 ** 14

const END = { signature: 0x06054b50, length: 22, maxComment: 0xffff }
const ENTRY = { signature: 0x02014b50, length: 46 }
/**
 * A field of variable length follows the header. Reading `usualExtra` bytes more saves a second read for nearly every
 * file.
 */
const FILE = { signature: 0x04034b50, length: 30, usualExtra: 64 }
const STORED = 0
const FLAGS = { needsPassword: 1, hasUtf8Name: 0x800 }

export interface EpubArchive {
  has(path: string): boolean
  /** Returns the unpacked length, as the archive gives it. */
  sizeOf(path: string): number
  /** Fails when there is no such file, when it is damaged and when it is too large. */
  read(path: string): Promise<Uint8Array<ArrayBuffer>>
}

interface Entry {
  method: number
  packedLength: number
  length: number
  nameLength: number
  /**
   * The offset from the end of the file, and so negative: the archive's own offsets ignore whatever stands before the
   * archive.
   */
  start: number
}

export async function openEpubArchive(source: BookSource, maxTotalBytes = MAX_TOTAL_BYTES): Promise<EpubArchive> {
  const entries = await readEntries(source)
  const byLooseName = new Map([...entries].map(([path, entry]) => [looseName(path), entry]))
  const find = (path: string) => entries.get(path) ?? byLooseName.get(looseName(path))
  let totalBytes = 0
  /** Files that turn out to be too large or damaged count, too: unpacking them took as long. */
  function count(bytes: number): void {
    totalBytes += bytes
  }
  return {
    has: (path) => find(path) !== undefined,
    sizeOf: (path) => find(path)?.length ?? 0,
    async read(path) {
      const entry = find(path)
      if (!entry) throw parseFailed(`the EPUB has no file ${path}`)
      const limit = Math.min(MAX_FILE_BYTES, maxTotalBytes - totalBytes)
      if (entry.length > limit) throw tooLarge()
      const packed = await readPacked(source, entry)
      // The file may be longer than the archive says.
      const unpacked = entry.method === STORED ? packed : await inflate(packed, limit, count)
      if (unpacked === packed) count(packed.length)
      if (unpacked.length > limit) throw tooLarge()
      return unpacked
    },
  }
}

export const parseFailed = (reason: string, cause?: unknown) => new Error(`PARSE_FAILED: ${reason}`, { cause })
const damaged = (cause?: unknown) => parseFailed('the EPUB is damaged', cause)
const tooLarge = () => parseFailed('the EPUB unpacks to more than a book can hold')

/**
 * On the systems where many books are made, the case of a file's name does not matter, and some store "é" as two
 * characters.
 */
function looseName(path: string): string {
  return path.normalize('NFC').toLowerCase()
}

async function readEntries(source: BookSource): Promise<Map<string, Entry>> {
  const tail = await readPart(source, -(END.length + END.maxComment), END.length + END.maxComment)
  const tailView = viewOf(tail)
  const end = findEnd(tailView)
  const count = tailView.getUint16(end + 10, true)
  const directoryLength = tailView.getUint32(end + 12, true)
  const directoryOffset = tailView.getUint32(end + 16, true)
  if (count > MAX_ENTRIES) throw tooLarge()
  const directoryStart = end - tail.length - directoryLength
  const directory = await readPart(source, directoryStart, directoryLength)
  if (directory.length < directoryLength) throw damaged()

  const found: Array<{ name: Uint8Array; isUtf8: boolean; entry: Entry }> = []
  const view = viewOf(directory)
  let at = 0
  for (let index = 0; index < count; index++) {
    if (at + ENTRY.length > directory.length || view.getUint32(at, true) !== ENTRY.signature) throw damaged()
    const flags = view.getUint16(at + 8, true)
    if (flags & FLAGS.needsPassword) throw parseFailed('the EPUB is protected')
    const nameLength = view.getUint16(at + 28, true)
    const nameEnd = at + ENTRY.length + nameLength
    found.push({
      name: directory.subarray(at + ENTRY.length, nameEnd),
      isUtf8: (flags & FLAGS.hasUtf8Name) !== 0,
      entry: {
        method: view.getUint16(at + 10, true),
        packedLength: view.getUint32(at + 20, true),
        length: view.getUint32(at + 24, true),
        nameLength,
        start: directoryStart - directoryOffset + view.getUint32(at + 42, true),
      },
    })
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
  }
  // Many programs write only those names in UTF-8 that their system's encoding cannot hold.
  const groups = Map.groupBy(found, ({ isUtf8 }) => isUtf8)
  const files = [...groups.values()].flatMap((group) => {
    const decoder = new TextDecoder(encodingOf(joined(group.map(({ name }) => name))))
    return group.map(({ name, entry }) => [decoder.decode(name).replaceAll('\\', '/'), entry] as const)
  })
  return new Map(files)
}

/** Returns the offset of the archive's last record, which a comment of any length may follow. */
function findEnd(view: DataView): number {
  for (let at = view.byteLength - END.length; at >= 0; at--) {
    if (view.getUint32(at, true) === END.signature) return at
  }
  throw parseFailed('this is no EPUB, or its end is missing')
}

async function readPacked(source: BookSource, entry: Entry): Promise<Uint8Array<ArrayBuffer>> {
  const { start, nameLength, packedLength } = entry
  const bytes = await readPart(source, start, FILE.length + nameLength + FILE.usualExtra + packedLength)
  const view = viewOf(bytes)
  if (bytes.length < FILE.length || view.getUint32(0, true) !== FILE.signature) throw damaged()
  const from = FILE.length + view.getUint16(26, true) + view.getUint16(28, true)
  const packed =
    from + packedLength <= bytes.length
      ? bytes.subarray(from, from + packedLength)
      : await readPart(source, start + from, packedLength)
  if (packed.length < packedLength) throw damaged()
  return packed
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array<ArrayBuffer>): DataView {
  return new DataView(buffer, byteOffset, byteLength)
}

/** Stops soon after the unpacked length has passed `limit`. */
async function inflate(
  packed: Uint8Array<ArrayBuffer>,
  limit: number,
  count: (bytes: number) => void,
): Promise<Uint8Array<ArrayBuffer>> {
  let at = 0
  const pieces = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(controller) {
      if (at >= packed.length) return controller.close()
      controller.enqueue(packed.subarray(at, at + PACKED_PIECE_BYTES))
      at += PACKED_PIECE_BYTES
    },
  })
  const chunks: Uint8Array[] = []
  let length = 0
  try {
    for await (const chunk of pieces.pipeThrough(new DecompressionStream('deflate-raw'))) {
      length += chunk.length
      count(chunk.length)
      chunks.push(chunk)
      if (length > limit) break // which ends the unpacking
    }
  } catch (cause) {
    throw damaged(cause)
  }
  return joined(chunks)
}

function joined(pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let filled = 0
  for (const piece of pieces) {
    whole.set(piece, filled)
    filled += piece.length
  }
  return whole
}
