// Recognises what a question asks for by its words, in all languages of the interface.

export const MIND_MAP_WORDS = /\bmind\s*map\b|\bmarkmap\b|思维导图|心智[图圖]|マインドマップ/i
const SUMMARY_WORDS = /总结|總結|要約|\bsummary\b|\bsummarize\b/i
const WHOLE_TEXT_WORDS =
  /摘要|概括|概要|大[纲綱]|全文|全体|整[本篇]|\b(?:full|whole|entire) (?:text|document|book|paper|article)\b|\bsummari[sz]|\boutline\b/i

export const isMindMapRequest = (text: string): boolean => MIND_MAP_WORDS.test(text)
export const isSummaryRequest = (text: string): boolean => SUMMARY_WORDS.test(text)
/** Returns true when no single passage can answer the question. */
export const isWholeTextRequest = (text: string): boolean =>
  isMindMapRequest(text) || isSummaryRequest(text) || WHOLE_TEXT_WORDS.test(text)
