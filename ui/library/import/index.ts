export { validateBase64, validatePureBase64 } from './covers/base64'
export { isSupportedFileType } from './file-kinds'
export { ImportPanel } from './import-panel'
export { CONTENT_PART, richTextParseData } from './markdown-content'
