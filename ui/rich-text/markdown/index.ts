export { buildRichTextFileDocument } from './file'
export { convertRichTextToMarkdown } from './write'
