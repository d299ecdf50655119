// How the pages of a book look, whatever its own styles say about them.

export const READER_BACKGROUND = '#ffffff'
export const READER_TEXT_COLOR = '#1a1a1a'

export interface ReaderFont {
  family: string
  /** In pixels. */
  size: number
}

export function applyReaderTheme(body: HTMLElement, { family, size }: ReaderFont): void {
  impose(body, {
    background: READER_BACKGROUND,
    color: READER_TEXT_COLOR,
    'font-family': family,
    'box-sizing': 'border-box',
    'line-height': '1.8',
    'font-size': `${size}px`,
    padding: '0 0.5em',
    'user-select': 'text',
    '-webkit-user-select': 'text',
  })
}

/** Over everything that the book's style sheets say about the element. */
export function impose(element: HTMLElement, properties: Record<string, string>): void {
  for (const [property, value] of Object.entries(properties)) element.style.setProperty(property, value, 'important')
}
