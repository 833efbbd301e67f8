export * from './answer-schema'
export * from './ask'
export { countChars, type Reduction } from './payload'
export * from './retrieval'
