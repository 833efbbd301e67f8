export * from './build'
export * from './document'
export { FORMULA } from './formulas'
export { parseInlineMarkdown } from './inline'

export * from './table'
