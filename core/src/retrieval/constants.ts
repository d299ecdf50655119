// The settings of the passage search, which are the same in every process.

/** The number of full-text candidates for each book, and the least number of vector candidates for a single book. */
export const HYBRID_CAND_K = 20
/** Vector candidates of a single book, and the passages that go to the reranker. */
export const RERANK_CANDIDATES = 30
/** Candidates of each book when several are searched and reranked. */
export const CROSS_RERANK_K_PER_BOOK = 8
/** The passages of all books together that go to the reranker. */
export const CROSS_RERANK_POOL = 50
/** A book with fewer characters is not searched: all its passages are returned. */
export const DIRECT_READ_MAX_CHARS = 6000
/** If more books than this are searched, short ones are searched too instead of being returned whole. */
export const DIRECT_READ_MAX_FANOUT_BOOKS = 3
/** In the fusion of two rankings, a rank r (from 0) is worth 1 / (RRF_K + r + 1). */
export const RRF_K = 60
/** The number of places that are kept for the best full-text hits when reranking fails. */
export const BM25_SEATS = 1
export const POOL_TRACE_LIMIT = 20
/** The results that a tool's search asks for. */
export const BOOK_SEARCH_TOP_K = 6

export const EMBEDDING_API_MODEL = 'BAAI/bge-m3'
export const RERANK_MODEL = 'BAAI/bge-reranker-v2-m3'
export const MAX_RETRIES = 3

// The places where the service's key may be stored, in the order in which they are read: two accounts of the key ring,
// and a row of the settings.
export const KEY_PROVIDER = 'siliconflow'
export const LEGACY_KEY_PROVIDER = 'siliconflow-proxy'
export const SETTINGS_KEY_SILICONFLOW = 'siliconflow_proxy_token'
