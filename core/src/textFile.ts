// An imported text file is stored as an article. The reader and the tools must tell it from an article in HTML.

/** Returns whether the stored text is plain text, even if it looks like markup. */
export function isTextFile({ filePath, sourceUrl }: { filePath: string; sourceUrl?: string | undefined }): boolean {
  return !sourceUrl && /\.txt$/i.test(filePath)
}
