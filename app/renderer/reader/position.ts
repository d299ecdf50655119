// Where in a source something stands: "page:" and a PDF page from 1, "para:" and an article's paragraph from 0,
// or an EPUB CFI.

export type ReaderPosition = string
