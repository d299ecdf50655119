// A text file is kept in the library as an article. The reader and the tools must both tell it from one in HTML.

/** The stored text of such a source is the file's own, and no markup, whatever it looks like. */
export function isTextFile({ filePath, sourceUrl }: { filePath: string; sourceUrl?: string | undefined }): boolean {
  return !sourceUrl && /\.txt$/i.test(filePath)
}
