export { canLoadDocuments, loadDocuments } from './load-documents'
export type { LoadedDocument } from './loaded-document'
export { isMissingPdfRuntimeError, type PdfFacts, readPdfFacts } from './pdf'
