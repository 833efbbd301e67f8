export { FORMULA } from '../common/formulas'
export * from './build'
export * from './document'
export { FRONT_MATTER } from './front-matter'
export { parseInlineMarkdown } from './inline'
export * from './kinds'
export * from './table'

/** Reads and writes whole Markdown files. The parser is large, and the window starts without it. */
export const loadMarkdownFiles = () => import('./markdown')
