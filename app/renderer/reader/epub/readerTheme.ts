// The look of a book's pages, whatever the book's own styles say about it.

import type { ReaderSettings } from '../../library/readerSettings.ts'
import { familiesInBook } from '../readingFace.ts'

export const READER_BACKGROUND = '#ffffff'
export const READER_TEXT_COLOR = '#1a1a1a'

export function applyReaderTheme(body: HTMLElement, { fontFamily, fontSize }: ReaderSettings): void {
  impose(body, {
    background: READER_BACKGROUND,
    color: READER_TEXT_COLOR,
    'font-family': familiesInBook(fontFamily),
    'box-sizing': 'border-box',
    'line-height': '1.8',
    'font-size': `${fontSize}px`,
    padding: '0 0.5em',
    'user-select': 'text',
    '-webkit-user-select': 'text',
  })
}

/** Sets the properties so that the book's own style sheets cannot override them. */
export function impose(element: HTMLElement, properties: Record<string, string>): void {
  for (const [property, value] of Object.entries(properties)) element.style.setProperty(property, value, 'important')
}
