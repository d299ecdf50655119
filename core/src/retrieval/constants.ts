// The numbers and names by which passages are searched, the same in every process.

/** Full-text candidates for each book, and the fewest vector candidates of a single book. */
export const HYBRID_CAND_K = 20
/** Vector candidates of a single book, and the passages that go to the reranker. */
export const RERANK_CANDIDATES = 30
/** Candidates of each book when several are searched and reranked. */
export const CROSS_RERANK_K_PER_BOOK = 8
/** The passages of all books together that go to the reranker. */
export const CROSS_RERANK_POOL = 50
/** A book with fewer characters is answered whole instead of being searched. */
export const DIRECT_READ_MAX_CHARS = 6000
/** In a search of more books none is answered whole. */
export const DIRECT_READ_MAX_FANOUT_BOOKS = 3
/** In the fusion of two rankings, a rank r (from 0) is worth 1 / (RRF_K + r + 1). */
export const RRF_K = 60
/** Places kept for the best full-text hits when reranking fails. */
export const BM25_SEATS = 1
export const POOL_TRACE_LIMIT = 20
/** The results that a tool's search asks for. */
export const BOOK_SEARCH_TOP_K = 6

export const EMBEDDING_API_MODEL = 'BAAI/bge-m3'
export const RERANK_MODEL = 'BAAI/bge-reranker-v2-m3'
export const MAX_RETRIES = 3

// Where the service's key may lie, in the order of asking: two accounts of the key ring, and a row of the settings.
export const KEY_PROVIDER = 'siliconflow'
export const LEGACY_KEY_PROVIDER = 'siliconflow-proxy'
export const SETTINGS_KEY_SILICONFLOW = 'siliconflow_proxy_token'
