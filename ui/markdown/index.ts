// Markdown as formatted text. Import it from pages only, not into what the window starts with: the parser is large.
export { CODE_FILE_EXTENSIONS, extractMarkdownCodeBlock, flattenCodeChildren } from './code-block'
export { FormulaText } from './formula-text'
export { CodeActions, MarkdownCodeBlock, type MarkdownCodeBlockProps } from './markdown-code-block'
export { MarkdownRenderer, type MarkdownRendererProps, prepareMarkdown } from './markdown-renderer'
export { mathRendererOptions } from './math-options'
