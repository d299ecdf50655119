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
const MAX_ICON_PIXELS = 2 ** 24
/** What may stand before the first sign of a text: the mark of its encoding, and white space. */
const BLANK_BYTES = new Set(Buffer.from('\uFEFF\t\n\r '))

/**
 * Opens a file or its bytes, turned as the camera noted. Rejects when they are not a picture that can be decoded, and
 * for a drawing.
 */
export async function decodePicture(source: string | Uint8Array): Promise<Picture> {
  const bytes = typeof source === 'string' ? await readFile(source) : source
  if (isDrawing(bytes)) throw new Error('The picture is a drawing')
  return pictureOf(await decode(bytes, MAX_PIXELS))
}

/**
 * Returns whether the file consists of shapes, as an SVG does. One of a few kilobytes can take hours, so drawings are
 * only for the two functions below, and these only for a process that can be ended.
 */
export function isDrawing(bytes: Uint8Array): boolean {
  return bytes.find((byte) => !BLANK_BYTES.has(byte)) === '<'.charCodeAt(0)
}

/** Returns any picture as PNG. */
export async function drawPicture(source: Uint8Array): Promise<Uint8Array> {
  return pictureOf(await decode(source, MAX_PIXELS)).toPng()
}

/**
 * Fills a square with the middle of any picture, and returns it as PNG. Null when nothing of it can be seen, such as a
 * sign that no font has.
 */
export async function drawIcon(source: Uint8Array, side: number): Promise<Uint8Array | null> {
  const image = await decode(source, MAX_ICON_PIXELS)
  const canvas = createCanvas(side, side)
  const context = canvas.getContext('2d')
  const cut = Math.min(image.width, image.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, (image.width - cut) / 2, (image.height - cut) / 2, cut, cut, 0, 0, side, side)
  const isSeen = context.getImageData(0, 0, side, side).data.some((value) => value > 0)
  return isSeen ? canvas.encode('png') : null
}

async function decode(bytes: Uint8Array, maxPixels: number): Promise<Image> {
  const image = new Image()
  image.src = bytes
  if (image.width * image.height > maxPixels) {
    throw new Error(`The picture is too large: ${image.width} × ${image.height} pixels`)
  }
  try {
    await image.decode()
  } catch (cause) {
    throw new Error('The picture cannot be decoded', { cause })
  }
  return image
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
