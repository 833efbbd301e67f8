// Keeps converted documents while they have a tab or a running translation. The panel shows only one, and is often
// removed and mounted again.
import { host } from '../../common/host'
import type { Stores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { tabsStore } from '../../navigation'
import { ParsedDocument } from './parsed-document'

const documents = new Map<string, ParsedDocument>()

export function openParsedDocument(stores: Stores, file: LibraryFileRecord): ParsedDocument {
  const key = `${file.workspaceId}:${file.fileId}`
  const document = documents.get(key) ?? new ParsedDocument(host, stores, file)
  disposeClosed(document)
  documents.set(key, document)
  return document
}

function disposeClosed(shown: ParsedDocument) {
  for (const [key, document] of documents) {
    const hasTab = tabsStore.tabPages.some(({ fileId }) => fileId === document.file.fileId)
    if (document === shown || hasTab || document.translations.run.isRunning) continue
    document.dispose()
    documents.delete(key)
  }
}
