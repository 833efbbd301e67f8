export type { VectorRecord } from './kept-vectors'
export { openVectorStore, type VectorStore } from './vector-store'
