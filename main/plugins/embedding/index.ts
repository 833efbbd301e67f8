export { requestEmbeddings } from './embeddings'
export { requestRerank } from './rerank'
