// The translations that are stored beside a document.
export * from './translate-keys'
export * from './translated-files'
export type { Translates, TranslatesStore } from './translates-store'
