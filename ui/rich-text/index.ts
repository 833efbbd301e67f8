export { findFormulas } from '../common/formulas'
export * from './build'
export * from './document'
export { FRONT_MATTER } from './front-matter'
export { parseInlineMarkdown } from './inline'
export * from './kinds'
export * from './table'

/** Loads the code that reads and writes whole Markdown files. Its parser is large and not needed at the start. */
export const loadMarkdownFiles = () => import('./markdown')
