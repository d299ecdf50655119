// The font in which sources are read.

import { select } from '../db/query.ts'
import { saveSetting } from '../db/settings.ts'

export interface ReaderSettings {
  /** A value for the CSS property `font-family`. */
  fontFamily: string
  /** The size in pixels. */
  fontSize: number
}

/**
 * Shared by the font list and the default, so that the default equals one of the offered values
 * exactly.
 */
const SYSTEM_FONT = '-apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif'

export const READER_FONT_OPTIONS = [
  { label: 'Georgia', value: '"Georgia", serif' },
  { label: 'Times New Roman', value: '"Times New Roman", Times, serif' },
  { label: 'System', value: SYSTEM_FONT },
  { label: 'Arial', value: '"Arial", Helvetica, sans-serif' },
] as const

export const READER_FONT_SIZES = [12, 14, 16, 18, 20, 22, 24] as const

export const DEFAULT_READER_SETTINGS: Readonly<ReaderSettings> = { fontFamily: SYSTEM_FONT, fontSize: 16 }

/**
 * The settings are stored as text under one key each, so either can be missing without the other.
 */
export async function getReaderSettings(): Promise<ReaderSettings> {
  const rows = await select<{ key: string; value: string }>(
    "SELECT key, value FROM settings WHERE key IN ('reader_font_family', 'reader_font_size')",
  )
  const stored = Object.fromEntries(rows.map(({ key, value }) => [key, value]))
  // A missing size gives NaN, as does text that is no number. `||` replaces both, and 0 as well,
  // with 16, whereas `??` would let them through.
  return {
    fontFamily: stored.reader_font_family ?? DEFAULT_READER_SETTINGS.fontFamily,
    fontSize: Number(stored.reader_font_size) || DEFAULT_READER_SETTINGS.fontSize,
  }
}

/**
 * A field that is not given keeps its stored value. The two are written one after the other, so a
 * failure at the first leaves the size unsaved.
 */
export async function saveReaderSettings({ fontFamily, fontSize }: Partial<ReaderSettings>): Promise<void> {
  if (fontFamily !== undefined) await saveSetting('reader_font_family', fontFamily)
  if (fontSize !== undefined) await saveSetting('reader_font_size', String(fontSize))
}
