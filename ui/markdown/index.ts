// Draws Markdown. Import this only from pages, not from code that runs at the start of the window: the parser is large.
export { CODE_FILE_EXTENSIONS, extractMarkdownCodeBlock, flattenCodeChildren } from './code-block'
export { FormulaText } from './formula-text'
export { CodeActions, MarkdownCodeBlock } from './markdown-code-block'
export { MarkdownRenderer, type MarkdownRendererProps, prepareMarkdown } from './markdown-renderer'
export { mathRendererOptions } from './math-options'
