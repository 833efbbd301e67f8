// The translations that are stored beside a document.
export * from './translate-keys'
export type { Translates, TranslatesStore } from './translates-store'
