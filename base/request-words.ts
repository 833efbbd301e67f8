// What a question asks for, told by its words in all languages of the interface.

export const MIND_MAP_WORDS = /\bmind\s*map\b|\bmarkmap\b|思维导图|心智[图圖]|マインドマップ/i
const SUMMARY_WORDS = /总结|總結|要約|\bsummary\b|\bsummarize\b/i

export const isMindMapRequest = (text: string): boolean => MIND_MAP_WORDS.test(text)
export const isSummaryRequest = (text: string): boolean => SUMMARY_WORDS.test(text)
