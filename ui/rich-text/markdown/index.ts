export { buildRichTextFileDocument, writeMarkdownFile } from './file'
export { convertRichTextToMarkdown } from './write'
