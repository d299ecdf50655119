// Makes PDF documents for tests and benchmarks. As in many Chinese documents, the font is not part of the file, and
// only a character map that the reader brings along tells what its numbers mean.

export interface PdfOptions {
  /** The lines of each page; an empty text stands for a page that was scanned. */
  pages: readonly string[]
  title?: string
  author?: string
  language?: string
}

const LINE_HEIGHT = 20
const CATALOG = 1
const PAGES = 2
const FONT = 3
const FIRST_PAGE = 6

export function pdf({ pages, title = '', author = '', language = '' }: PdfOptions): Uint8Array<ArrayBuffer> {
  const objects = [
    `<</Type/Catalog/Pages ${PAGES} 0 R/Lang${hex(language)}>>`,
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, index) => `${FIRST_PAGE + 2 * index} 0 R`).join(' ')}]>>`,
    `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UTF16-H/DescendantFonts[${FONT + 1} 0 R]>>`,
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>>>',
    `<</Title${hex(title)}/Author${hex(author)}>>`,
    ...pages.flatMap((text, index) => {
      const lines = text.split('\n').map((line) => `<${utf16(line)}>Tj 0 -${LINE_HEIGHT} Td`)
      const content = text ? `BT /F 14 Tf 60 780 Td ${lines.join('\n')} ET` : '0 0 595 842 re f'
      return [
        `<</Type/Page/Parent ${PAGES} 0 R/MediaBox[0 0 595 842]/Contents ${FIRST_PAGE + 2 * index + 1} 0 R
          /Resources<</Font<</F ${FONT} 0 R>>>>>>`,
        `<</Length ${content.length}>>stream\n${content}\nendstream`,
      ]
    }),
  ]
  let file = '%PDF-1.7\n'
  const offsets = objects.map((object, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj${object}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`
  const trailer = `trailer<</Size ${objects.length + 1}/Root ${CATALOG} 0 R/Info ${FIRST_PAGE - 1} 0 R>>`
  return new TextEncoder().encode(`${file}${table}${trailer}\nstartxref\n${file.length}\n%%EOF`)
}

const hex = (text: string) => `<FEFF${utf16(text)}>`

const utf16 = (text: string) =>
  Array.from({ length: text.length }, (_, index) => text.charCodeAt(index).toString(16).padStart(4, '0')).join('')
