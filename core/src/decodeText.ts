// Turns bytes into text, whatever their encoding: old Chinese files and pages are often not in UTF-8, and many of them
// do not say so.

import { guessEncoding } from './guessEncoding.ts'

interface Decoded {
  encoding: string
  text: string
}

export function decodeText(bytes: Uint8Array, named?: string | undefined): string {
  return decoded(bytes, named).text
}

/** Returns the encoding of texts that are decoded one by one. The sample needs some bytes beyond ASCII. */
export function encodingOf(sample: Uint8Array, named?: string | undefined): string {
  return decoded(sample, named).encoding
}

function decoded(bytes: Uint8Array, named: string | undefined): Decoded {
  const utf16 = { 'ff,fe': 'utf-16le', 'fe,ff': 'utf-16be' }[firstBytes(bytes)]
  if (utf16) return decodedAs(utf16, bytes)
  return (
    readable(bytes, named) ??
    readable(bytes, 'utf-8') ??
    readable(bytes, guessEncoding(bytes)) ??
    decodedAs('windows-1252', bytes)
  )
}

/** Returns the encoding that a page or a feed names, in the response's headers or in its own first lines. */
export function namedEncoding(contentType: string, bytes: Uint8Array): string | undefined {
  if (contentType.includes('json')) return 'utf-8'
  const start = new TextDecoder('windows-1252').decode(bytes.subarray(0, 4096))
  const [, named] =
    /charset=["']?([\w:.-]+)/i.exec(contentType) ??
    /<\?xml[^>]*\sencoding=["']([\w:.-]+)/i.exec(start) ??
    /<meta[^>]*\scharset=["']?\s*([\w:.-]+)/i.exec(start) ??
    /<meta[^>]*\scontent=["'][^"'>]*charset=([\w:.-]+)/i.exec(start) ??
    []
  // A page that names UTF-16 here is not in UTF-16, or the patterns above could not have matched: some programs write
  // that name out of habit.
  return /^utf-?16/i.test(named ?? '') ? undefined : named
}

function decodedAs(encoding: string, bytes: Uint8Array): Decoded {
  return { encoding, text: new TextDecoder(encoding).decode(bytes) }
}

/** Returns null when the decoded text is not readable. */
function readable(bytes: Uint8Array, encoding: string | undefined): Decoded | null {
  if (!encoding) return null
  try {
    const result = decodedAs(encoding, bytes)
    return isReadable(result.text) ? result : null
  } catch {
    return null // the encoding's name is unknown
  }
}

/** A text with one damaged character in ten is readable. With the wrong encoding, nearly all are damaged. */
function isReadable(text: string): boolean {
  if (!text.includes('\ufffd')) return true
  let foreign = 0
  let damaged = 0
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index)
    if (unit > 0x7f) foreign++
    if (unit === 0xfffd) damaged++
  }
  return damaged <= foreign / 10
}

const firstBytes = (bytes: Uint8Array) => [...bytes.subarray(0, 2)].map((byte) => byte.toString(16)).join()
