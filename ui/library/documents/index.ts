// The parts that all lists of documents share.

export { CoverPicture } from './cover-picture'
export { type DocumentActions, useDocumentActions } from './document-actions'
export { coverAddress, DocumentCover } from './document-cover'
export { documentDate, documentName, lastUsed } from './document-facts'
export { DocumentFailure, hasDocumentFailed } from './document-failure'
export { type DocumentFilters, documentsIn, filterDocuments, noFilters } from './document-filters'
export { DocumentMenu, favouriteText } from './document-menu'
export { kindName, type ListedKind } from './kind-name'
export * from './markdown-bundle'
export { MediaCover } from './media-cover'
export { reportExport } from './report-export'
export { TranscriptStates, type TranscriptStatus } from './transcript-states'
