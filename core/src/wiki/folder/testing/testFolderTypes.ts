// What a test can do with its folder. These types are apart from `testFolder.ts`, so that the interface's tests need no
// types of Node.

/** The content of each file, by its path inside the folder. */
export type FolderFiles = Record<string, string | Uint8Array>

export interface TestFolder {
  readonly root: string
  /** Writes the file, and creates the folders above it. */
  write(rel: string, content: string | Uint8Array, mtimeMs?: number): void
  /** Returns the text of the file itself: a native topic is read by its ".tiptap.json" path. */
  read(rel: string): string
  exists(rel: string): boolean
  /** Removes a file, or a folder with all that is in it. */
  remove(rel: string): void
  /** Returns the paths, sorted and without hidden files. */
  files(): string[]
  /** Returns the messages, oldest first. */
  commits(): string[]
  git(...args: string[]): string
  dispose(): void
}
