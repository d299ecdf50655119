/*
 * Draws pictures, sends them through `decodePicture` and the methods of its result, then decodes
 * the output again to compare its size and the colours near three corners. The photo and the
 * oversized file are made by changing the bytes of real pictures, so no sample files are needed.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { createCanvas, Image } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { decodePicture } from './images.ts'

/** Returns a picture that is red on the left and transparent on the right. */
function halfRed(width: number, height: number) {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  context.fillStyle = '#f00'
  context.fillRect(0, 0, width / 2, height)
  return canvas
}

async function inspect(bytes: Uint8Array) {
  const image = new Image()
  image.src = bytes
  await image.decode()
  const { width, height } = image
  const context = createCanvas(width, height).getContext('2d')
  context.drawImage(image, 0, 0)
  // Colours are sorted into rough names, since JPEG does not keep exact values.
  const colourAt = (x: number, y: number) => {
    const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(x, y, 1, 1).data
    if (alpha === 0) return 'clear'
    return red > 200 ? (green > 200 && blue > 200 ? 'white' : 'red') : 'other'
  }
  return {
    width,
    height,
    topLeft: colourAt(1, 1),
    topRight: colourAt(width - 2, 1),
    bottomLeft: colourAt(1, height - 2),
  }
}

/** Returns the file as a camera writes it that was held another way up. */
function withOrientation(jpeg: Buffer, orientation: number): Buffer {
  // One directory entry with the low byte first, as `II` announces: tag 0x0112 for the
  // orientation, type 3 for a 16-bit number, a count of one, and the value filled up to four
  // bytes.
  const tag = [0x12, 0x01, 3, 0, 1, 0, 0, 0, orientation, 0, 0, 0]
  const exif = Buffer.from([...Buffer.from('Exif\0\0II*\0'), 8, 0, 0, 0, 1, 0, ...tag, 0, 0, 0, 0])
  // The segment goes right behind the two bytes that open a JPEG. Its length includes the two
  // length bytes but not the marker, so 32 bytes of data give 34. The high byte is fixed at 0,
  // which holds for lengths below 256.
  return Buffer.concat([jpeg.subarray(0, 2), Buffer.from([0xff, 0xe1, 0, exif.length + 2]), exif, jpeg.subarray(2)])
}

test('a resized picture keeps its transparency as PNG and stands on white as JPEG', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillmere-images-'))
  try {
    const file = join(folder, 'picture')
    await writeFile(file, halfRed(400, 100).toBuffer('image/png'))
    // 204.8 is rounded up and 51.2 down.
    const small = (await decodePicture(file)).resize(204.8, 51.2)
    expect([small.width, small.height]).toEqual([205, 51])
    const sides = { width: 205, height: 51, topLeft: 'red', bottomLeft: 'red' }
    expect(await inspect(await small.toPng())).toEqual({ ...sides, topRight: 'clear' })
    expect(await inspect(await small.toJpeg(85))).toEqual({ ...sides, topRight: 'white' })
    expect((await small.toJpeg(20)).length).toBeLessThan((await small.toJpeg(95)).length)
  } finally {
    await rm(folder, { recursive: true })
  }
})

test('a photo taken with the phone upright does not lie on its side', async () => {
  // The JPEG is red on the left and white on the right, as its clear half is filled. Orientation 6
  // asks for a quarter turn clockwise, which brings the left side to the top: 80 × 40 becomes 40 ×
  // 80 with red above white.
  const lying = await (await decodePicture(halfRed(80, 40).toBuffer('image/png'))).toJpeg(95)
  const photo = await decodePicture(withOrientation(Buffer.from(lying), 6))
  expect([photo.width, photo.height]).toEqual([40, 80])
  const upright = { width: 40, height: 80, topLeft: 'red', topRight: 'red', bottomLeft: 'white' }
  expect(await inspect(await photo.toJpeg(95))).toEqual(upright)
})

test('a flat picture that is made smaller keeps at least one pixel of height', async () => {
  // A height of 0.4 would round to 0, so it is raised to 1.
  const strip = (await decodePicture(halfRed(5000, 1).toBuffer('image/png'))).resize(2048, 0.4)
  // Only the sides are compared, since the points that `inspect` reads lie outside a picture one
  // pixel high.
  expect(await inspect(await strip.toPng())).toMatchObject({ width: 2048, height: 1 })
})

// A side of 50,000 makes 2.5 billion pixels, far over the limit of 2 ** 28, about 268 million. The
// sides in the header are enough to refuse it, before any pixel is unpacked.
test.each([
  ['an empty file', Buffer.alloc(0), 'The picture cannot be decoded'],
  ['a text', Buffer.from('Not a picture'), 'The picture cannot be decoded'],
  ['the first bytes of a PNG', halfRed(9, 9).toBuffer('image/png').subarray(0, 20), 'The picture cannot be decoded'],
  ['a small file that unpacks to 10 GB', hugePng(50_000), 'The picture is too large: 50000 × 50000 pixels'],
])('%s is refused as a picture', async (_name, bytes, message) => {
  await expect(decodePicture(bytes)).rejects.toThrow(message)
})

/** Returns a valid header that claims more pixels than any machine can hold. */
function hugePng(side: number): Buffer {
  // A PNG holds its width at byte 16 and its height at byte 20. The checksum at byte 29 covers
  // bytes 12 to 28, so it must be computed after both are written, or the header would no longer
  // be valid.
  const png = halfRed(9, 9).toBuffer('image/png')
  png.writeUInt32BE(side, 16)
  png.writeUInt32BE(side, 20)
  png.writeUInt32BE(crc32(png.subarray(12, 29)), 29)
  return png
}
