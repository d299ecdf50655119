// The font in which a source is read. The choice "System" stands for the application's own reading font, the serif of
// its pages; every other choice is used by its name.

import latinFile from '@fontsource-variable/source-serif-4/files/source-serif-4-latin-opsz-normal.woff2'
import { DEFAULT_READER_SETTINGS } from '../library/readerSettings.ts'

const BOOK_FACE = 'Quillmere Book'
/**
 * The fonts inside a book. The application's Chinese font is not among them: it comes in a hundred slices, each of
 * which would lay a chapter out anew.
 */
const BOOK_FAMILIES = `"${BOOK_FACE}", "Noto Serif CJK SC", "Songti SC", serif`

let bookFaces: Promise<[letters: FontFace, punctuation: FontFace]> | undefined

export function familiesInWindow(chosen: string): string {
  return chosen === DEFAULT_READER_SETTINGS.fontFamily ? 'var(--read)' : chosen
}

export function familiesInBook(chosen: string): string {
  return chosen === DEFAULT_READER_SETTINGS.fontFamily ? BOOK_FAMILIES : chosen
}

/** Adds the loaded font to a book's page, whose frame knows none of the window's fonts and may fetch nothing. */
export async function lendBookFace(page: Document): Promise<void> {
  try {
    bookFaces ??= Promise.all([loadFace('U+0-24F'), loadFace('U+2010-2027')])
    const [letters, punctuation] = await bookFaces
    page.fonts.add(letters)
    // Chinese takes its wide dashes and quotes from the next family.
    if (!/\p{Script=Han}/u.test(page.body.textContent.slice(0, 2000))) page.fonts.add(punctuation)
  } catch {
    // The font cannot be loaded, and the browser uses the next font family.
  }
}

function loadFace(unicodeRange: string): Promise<FontFace> {
  return new FontFace(BOOK_FACE, `url("${latinFile}")`, { weight: '200 900', unicodeRange }).load()
}
