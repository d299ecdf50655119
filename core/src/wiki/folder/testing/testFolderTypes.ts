// What a test can do with its folder. Apart from `testFolder.ts`, so that the interface's tests need no types of Node.

/** From a path inside the folder to the file's content. */
export type FolderFiles = Record<string, string | Uint8Array>

export interface TestFolder {
  readonly root: string
  /** Also creates the folders above the file. */
  write(rel: string, content: string | Uint8Array, mtimeMs?: number): void
  /** The file itself: a native topic is read by its ".tiptap.json" path. */
  read(rel: string): string
  exists(rel: string): boolean
  /** A file, or a folder with all that is in it. */
  remove(rel: string): void
  /** Sorted, without hidden files. */
  files(): string[]
  /** The messages, oldest first. */
  commits(): string[]
  git(...args: string[]): string
  dispose(): void
}
