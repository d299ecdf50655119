// The web addresses that tools bring into pages. An article can tell the model to write a picture whose address carries
// the user's words, so every address that a tool writes is remembered before the page is written, and loads nothing
// until the user's click. Backslashes and blanks are left out of what is stored and compared: markdown may put the one
// before most signs, and takes the other off the ends of an address.

import type { DbConnection } from '../db/connection.ts'

const WEB_ADDRESS = /^(?:https?:|\/\/)/i
/** In markdown, an address stands after one of these signs. */
const BEGINNING = /(?<=^|[\s(<:])(?:https?:|\/\/)/gi
/**
 * A picture with a web address as it is usually written. An unusual one, such as one with a description without end, may
 * ask for a click that was not needed.
 */
const PLAIN_PICTURE = /!\[[^\]\n]{0,1000}\]\(((?:https?:|\/\/)[^\s()<>]+)[\s)]/gi

/**
 * SQL that is true for an address that a tool has brought and the user has not allowed. An address ends at a bracket.
 */
const IS_HELD = `
  NOT EXISTS (SELECT 1 FROM tool_addresses WHERE address = value AND is_allowed = 1) AND EXISTS (
    SELECT 1 FROM tool_addresses WHERE address = value
      OR (address >= value || ')' AND address < value || '*')
      OR (address >= value || '>' AND address < value || '?')
  )`

/** Returns whether a picture with this address comes from the web. */
export function isWebAddress(address: string): boolean {
  return WEB_ADDRESS.test(address)
}

export async function isHeldAddress(db: Pick<DbConnection, 'select'>, address: string): Promise<boolean> {
  const rows = await db.select(`SELECT value FROM json_each(?) WHERE ${IS_HELD}`, [JSON.stringify([keyOf(address)])])
  return rows.length > 0
}

export async function allowAddress(db: Pick<DbConnection, 'execute'>, address: string): Promise<void> {
  const sql = `INSERT INTO tool_addresses (address, is_allowed) VALUES (?, 1)
    ON CONFLICT (address) DO UPDATE SET is_allowed = 1`
  await db.execute(sql, [keyOf(address)])
}

/**
 * Remembers the addresses that a tool's text brings. Call this before the text replaces `before`. The pictures in
 * `before` and in `otherPictures` keep loading.
 */
export async function holdNewAddresses(
  db: Pick<DbConnection, 'execute'>,
  before: string,
  after: string,
  otherPictures: Iterable<string> = [],
): Promise<void> {
  const old = addressesIn(before)
  const brought = [...addressesIn(after)].filter((address) => !old.has(address))
  if (brought.length === 0) return
  const pictures = [...new Set([...webPicturesIn(before), ...otherPictures])]
  const kept = pictures.filter((picture) => brought.some((address) => address.startsWith(picture)))
  const keep = `INSERT OR IGNORE INTO tool_addresses (address, is_allowed)
    SELECT value, 1 FROM json_each(?) WHERE NOT (${IS_HELD})`
  await db.execute(keep, [JSON.stringify(kept)])
  await db.execute('INSERT OR IGNORE INTO tool_addresses (address) SELECT value FROM json_each(?)', [
    JSON.stringify(brought),
  ])
}

export function webPicturesIn(page: string): string[] {
  const inMarkdown = page.includes('![') ? page.replaceAll('\\', '').matchAll(PLAIN_PICTURE) : []
  const pictures = [...inMarkdown].flatMap(([, address = '']) => address)
  return [...pictures, ...jsonStringsIn(page).filter(isWebAddress)]
}

/**
 * Returns every address of the page, whatever it is part of: what is code or a link today may become a picture. Each
 * goes on to the next white space, or to the end of its line where it may contain blanks.
 */
function addressesIn(page: string): Set<string> {
  const found = new Set<string>()
  for (const written of [page, ...jsonStringsIn(page)]) {
    const text = written.replaceAll('\\', '')
    if (isWebAddress(text.trim())) found.add(keyOf(text))
    for (const { index } of text.matchAll(BEGINNING)) {
      const mayHaveBlanks = /<\s*$/.test(text.slice(Math.max(0, index - 9), index))
      for (const end of mayHaveBlanks ? [/\n/g] : [/[\0- ]/g, /\s/g]) {
        end.lastIndex = index
        found.add(keyOf(text.slice(index, end.exec(text)?.index)))
      }
    }
  }
  return found
}

/** Returns the strings of a topic, which is stored as JSON: that spells some signs in its own way. */
function jsonStringsIn(page: string): string[] {
  const strings: string[] = []
  if (!page.trimStart().startsWith('{')) return strings
  try {
    JSON.parse(page.trimStart(), (_key, value) => {
      if (typeof value === 'string') strings.push(value)
      return null
    })
  } catch {
    // Markdown may begin with a brace too.
  }
  return strings
}

function keyOf(text: string): string {
  return text.replace(/[\\\s]+/g, '')
}
