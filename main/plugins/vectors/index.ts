export type { VectorRecord } from './vector-cache'
export { openVectorStore, type VectorStore } from './vector-store'
