// Reports a damaged library. Only an error's message crosses the bridge, so the message holds the file's path.

const CODE = 'LIBRARY_DAMAGED: '
/** The engine's codes for a malformed file and for one that is no database. */
const DAMAGE_CODES = [11, 26]

export function libraryDamaged(path: string, cause?: unknown): Error {
  return new Error(CODE + path, { cause })
}

export function isDamage(error: unknown): boolean {
  // The upper bits only tell the kinds of one code apart.
  return DAMAGE_CODES.includes(Number((error as { errcode?: unknown } | null)?.errcode) & 0xff)
}

/** Returns the path of the library if the message says that it is damaged. */
export function damagedLibraryIn(message: string): string | null {
  return message.split(CODE)[1]?.split('\n')[0] ?? null
}
