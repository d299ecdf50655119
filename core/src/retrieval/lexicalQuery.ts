// Turns a question into the query for the full-text index. One common word is enough for a match, so very frequent
// words are removed from English questions.

export const ENGLISH_LEXICAL_STOPWORDS: ReadonlySet<string> = new Set([
  ...['a', 'an', 'the', 'is', 'are', 'was', 'were', 'be', 'been', 'being'],
  ...['what', 'which', 'who', 'how', 'why', 'when', 'where', 'does', 'do', 'did'],
  ...['of', 'in', 'on', 'to', 'for', 'and', 'or', 'as', 'at', 'by', 'with'],
])

export interface LexicalQuery {
  /** The words to search for; null when none is left. */
  lexicalQuery: string | null
  rulesApplied: Array<'nfkc' | 'stopwords_en'>
}

export function deriveLexicalQuery(naturalQuery: string, bookLanguage?: string | null): LexicalQuery {
  const question = naturalQuery.trim()
  if (!question || bookLanguage !== 'en') return { lexicalQuery: question || null, rulesApplied: [] }
  const words = question.normalize('NFKC').match(/[\p{L}\p{N}'-]+/gu) ?? []
  const telling = words.filter((word) => !ENGLISH_LEXICAL_STOPWORDS.has(word.toLowerCase()))
  return { lexicalQuery: telling.join(' ') || null, rulesApplied: ['nfkc', 'stopwords_en'] }
}
