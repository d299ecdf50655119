// The formats of the library's sources, and their files' extensions. The import, the dialog that chooses files and the
// main process, which refuses to read other files, all follow this list.

export type BookFormat = 'epub' | 'pdf' | 'article' | 'transcript'

/** The extensions of the files that can be imported, in lower case and without the dot. */
export const IMPORTED_EXTENSIONS: Readonly<Record<BookFormat, readonly string[]>> = {
  epub: ['epub'],
  pdf: ['pdf'],
  article: ['txt'],
  transcript: ['mp4', 'mov', 'm4a', 'mp3', 'wav'],
}
