// Pictures that the application stores smaller or in another format.

import { readFile } from 'node:fs/promises'
import { type Canvas, createCanvas, Image } from '@napi-rs/canvas'

export interface Picture {
  readonly width: number
  readonly height: number
  /** Sides are rounded to whole pixels, at least one. */
  resize(width: number, height: number): Picture
  toPng(): Promise<Uint8Array>
  /** Quality from 0 to 100. Transparent parts become white. */
  toJpeg(quality: number): Promise<Uint8Array>
}

// A pixel takes four bytes, and a file of a few kilobytes can unpack to more memory than the machine has.
const MAX_PIXELS = 2 ** 28
/** What may stand before the first sign of a text: the mark of its encoding, and white space. */
const BLANK_BYTES = new Set(Buffer.from('\uFEFF\t\n\r '))

/**
 * Opens a file or its bytes, turned as the camera noted. Rejects when they are not a picture that can be decoded, and
 * for a drawing.
 */
export async function decodePicture(source: string | Uint8Array): Promise<Picture> {
  const bytes = typeof source === 'string' ? await readFile(source) : source
  // An SVG of a few kilobytes can take hours.
  if (bytes.find((byte) => !BLANK_BYTES.has(byte)) === '<'.charCodeAt(0)) throw new Error('The picture is a drawing')
  const image = new Image()
  image.src = bytes
  if (image.width * image.height > MAX_PIXELS) {
    throw new Error(`The picture is too large: ${image.width} × ${image.height} pixels`)
  }
  try {
    await image.decode()
  } catch (cause) {
    throw new Error('The picture cannot be decoded', { cause })
  }
  return pictureOf(image)
}

function pictureOf(source: Image | Canvas): Picture {
  const { width, height } = source
  return {
    width,
    height,
    resize: (newWidth, newHeight) => {
      const sides = [newWidth, newHeight].map((side) => Math.max(1, Math.round(side))) as [number, number]
      return pictureOf(draw(source, ...sides))
    },
    toPng: () => draw(source, width, height).encode('png'),
    toJpeg: (quality) => draw(source, width, height, 'white').encode('jpeg', quality),
  }
}

function draw(source: Image | Canvas, width: number, height: number, ground?: string): Canvas {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, width, height)
  }
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, width, height)
  return canvas
}
