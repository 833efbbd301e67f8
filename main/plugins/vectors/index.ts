export { openVectorStore, type VectorRecord, type VectorStore } from './vector-store'
