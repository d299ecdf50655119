// Makes the PDF documents that tests and benchmarks read.

export interface PdfPage {
  lines?: readonly string[]
  /** The width in points, by default that of A4. */
  width?: number
  height?: number
  /**
   * The viewer applies the turn. `width` and `height` stay as given, so 595 by 842 turned by 90
   * shows as 842 by 595.
   */
  rotate?: 0 | 90 | 180 | 270
  /** True for a page with one picture and no text, as a scanner leaves it. */
  isScanned?: boolean
}

export interface PdfDescription {
  title?: string
  author?: string
  language?: string
}

const FONT_SIZE = 16
const LINE_HEIGHT = 24
const MARGIN = 72

/** The document embeds no fonts, so its Chinese text can only be read with the PDF library's character maps. */
export function pdf(
  pages: readonly PdfPage[],
  { title = '', author = '', language = '' }: PdfDescription = {},
): Uint8Array<ArrayBuffer> {
  // An object's number is its place in this array plus one, and the references are written out as
  // numbers. Inserting an object here shifts the rest, including the 8 at which pages begin.
  const objects = [
    `<< /Type /Catalog /Pages 2 0 R /Lang <FEFF${hex(language)}> >>`,
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => `${8 + 2 * index} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>',
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [5 0 R] >>',
    `<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /FontDescriptor 6 0 R
      /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> >>`,
    `<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [0 -200 1000 900] /ItalicAngle 0
      /Ascent 880 /Descent -120 /CapHeight 880 /StemV 90 >>`,
    stream('e0c0d0f0>', '/Subtype /Image /Width 2 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray /Filter /AHx'),
  ]
  for (const { lines = [], width = 595, height = 842, rotate = 0, isScanned = false } of pages) {
    // Each page takes two numbers, itself and its content. For the first page seven objects exist,
    // so the page becomes 8 and its content 9, matching `/Kids` above.
    objects.push(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Rotate ${rotate} /Contents ${objects.length + 2} 0 R
        /Resources << /Font << /Latin 3 0 R /Chinese 4 0 R >> /XObject << /Picture 7 0 R >> >> >>`,
      stream(isScanned ? `q ${width} 0 0 ${height} 0 0 cm /Picture Do Q` : written(lines, height)),
    )
  }
  // Must stay last: the trailer takes the number of objects as the number of `/Info`.
  objects.push(`<< /Title <FEFF${hex(title)}> /Author <FEFF${hex(author)}> >>`)

  let file = '%PDF-1.4\n'
  const places = objects.map((content, index) => {
    // Characters count as bytes here. That holds because all text outside ASCII is written as hex
    // digits.
    const place = file.length
    file += `${index + 1} 0 obj\n${content}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  // `file.length` is read before the append takes effect, so `startxref` points at the word
  // `xref`. Readers rely on entries of exactly 20 bytes, hence the space before each line break.
  file += `xref\n0 ${places.length + 1}\n0000000000 65535 f \n${places.join('')}
trailer << /Size ${places.length + 1} /Root 1 0 R /Info ${places.length} 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return new Uint8Array(Buffer.from(file, 'latin1'))
}

function written(lines: readonly string[], height: number): string {
  const shown = lines.map((line) => {
    // One character outside printable ASCII sends the whole line to the Chinese font. An empty
    // line counts as Latin and just moves down.
    const isLatin = /^[ -~]*$/.test(line)
    const text = isLatin ? `(${line.replace(/[\\()]/g, '\\$&')})` : `<${hex(line)}>`
    return `/${isLatin ? 'Latin' : 'Chinese'} ${FONT_SIZE} Tf ${text} Tj T*`
  })
  // At a height of 842 the first baseline is at 770 and the next at 746. Nothing wraps or starts a
  // new page.
  return `BT ${LINE_HEIGHT} TL ${MARGIN} ${height - MARGIN} Td ${shown.join('\n')} ET`
}

function stream(content: string, about = ''): string {
  return `<< /Length ${content.length} ${about} >>\nstream\n${content}\nendstream`
}

function hex(text: string): string {
  // PDF wants the high byte first, so 中 becomes `4e2d`. Callers add the mark `FEFF` for document
  // properties, but not for text on a page.
  return Buffer.from(text, 'utf16le').swap16().toString('hex')
}
