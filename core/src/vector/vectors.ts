// Stores and compares embedding vectors, in single precision.

const BYTES_PER_VALUE = 4
/**
 * Fixed rather than taken from the machine, so a stored blob reads back the same whatever the
 * processor's byte order. Writing and reading must both pass it, since a DataView defaults to
 * big-endian.
 */
const LITTLE_ENDIAN = true

export function f32ToBlob(values: ArrayLike<number>): Uint8Array {
  const view = new DataView(new ArrayBuffer(values.length * BYTES_PER_VALUE))
  for (let index = 0; index < values.length; index++) {
    view.setFloat32(index * BYTES_PER_VALUE, values[index] as number, LITTLE_ENDIAN)
  }
  return new Uint8Array(view.buffer)
}

/** Throws unless the bytes hold exactly `expectedDim` values. */
export function blobToF32(blob: Uint8Array, expectedDim: number): Float32Array {
  if (blob.length % BYTES_PER_VALUE !== 0) throw new Error(`embedding BLOB 长度 ${blob.length} 不是 4 的整数倍`)
  const count = blob.length / BYTES_PER_VALUE
  if (count !== expectedDim) throw new Error(`embedding 维度不符：BLOB 含 ${count} 维，期望 ${expectedDim} 维`)
  // The blob may be a window into a larger buffer, so the view needs its offset and length. A
  // Float32Array laid directly over the buffer would throw at an offset that is not a multiple of
  // 4.
  const view = new DataView(blob.buffer, blob.byteOffset, blob.length)
  const values = new Float32Array(count)
  for (let index = 0; index < count; index++) values[index] = view.getFloat32(index * BYTES_PER_VALUE, LITTLE_ENDIAN)
  return values
}

export function checkDim(length: number, dim: number): void {
  if (length !== dim) throw new Error(`向量维度不符：实际 ${length} 维，声明 dim=${dim}`)
}

/** Returns 0 for vectors of different lengths, and if one of them is zero. */
export function cosineSimilarity(a: ArrayLike<number>, b: ArrayLike<number>): number {
  if (a.length !== b.length) return 0
  const { fround, sqrt } = Math
  let dot = 0
  let squaresOfA = 0
  let squaresOfB = 0
  for (let index = 0; index < a.length; index++) {
    const x = a[index] as number
    const y = b[index] as number
    // Rounding after each step keeps the sums in single precision. For [3, 4] and [4, 3], dot is
    // 24 and both sums of squares are 25, so the result is 24 / 25, about 0.96.
    dot = fround(dot + fround(x * y))
    squaresOfA = fround(squaresOfA + fround(x * x))
    squaresOfB = fround(squaresOfB + fround(y * y))
  }
  // Without this, a zero vector would give 0 / 0, which is NaN.
  if (squaresOfA === 0 || squaresOfB === 0) return 0
  return fround(dot / fround(sqrt(squaresOfA) * sqrt(squaresOfB)))
}
