// Turns addresses inside a book into paths of its archive.

/** Returns the path in the archive. Many addresses name the same file, so this is the key for loading it once. */
export function pathOf(url: string): string {
  return decodeAddress(new URL(url).pathname.slice(1))
}

export function decodeAddress(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // the text holds a bare percent sign
  }
}
