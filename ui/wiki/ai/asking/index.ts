export * from './answer-schema'
export * from './ask'
export { countChars } from './payload'
export * from './retrieval'
