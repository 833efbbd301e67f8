// Reads the annotations in a PDF through the engine that has it open.

import { normalizeImportedSivuAnnotations } from '../../../base/pdf/exported-records'
import { toImportedRecord } from '../../../base/pdf/imported-record'
import { METADATA_KEY, parseMetadata } from '../../../base/pdf/own-metadata'
import type { AnnotationRecord, ViewerDocument } from '../../../base/pdf/types'

/**
 * Resolves to the annotations of an earlier export, which can be edited again, or else to those of other programs,
 * which are read-only.
 */
export async function readPdfAnnotations(
  document: ViewerDocument,
  fileId: string,
): Promise<AnnotationRecord[]> {
  const own = await safelyExtractAnnotations('sivu-metadata', () =>
    extractSivuMetadataAnnotations(document, fileId),
  )
  if (own.length) return own
  return safelyExtractAnnotations('embedded', () => extractEmbeddedAnnotations(document, fileId))
}

async function safelyExtractAnnotations(source: string, extract: () => Promise<AnnotationRecord[]>) {
  try {
    return await extract()
  } catch (error) {
    console.warn(`[PDFReader][${source}-annotations-import-failed]`, error)
    return []
  }
}

async function extractSivuMetadataAnnotations(document: ViewerDocument, fileId: string) {
  const text = (await readInfo(document))?.Custom?.get(METADATA_KEY)
  const records = typeof text === 'string' ? parseMetadata(text) : undefined
  return normalizeImportedSivuAnnotations(records ?? [], fileId)
}

async function extractEmbeddedAnnotations(document: ViewerDocument, fileId: string) {
  if (!(await readInfo(document))) return []
  const records: AnnotationRecord[] = []
  let count = 0
  for (let pageIndex = 0; pageIndex < document.numPages; pageIndex++) {
    // Pages are read one after another, so that the engine can draw visible pages in between. A damaged page does not
    // hide the annotations of later ones.
    const entries = await document.getPageAnnotations({ pageIndex }).catch(() => [])
    for (const entry of entries) {
      const record = toImportedRecord(entry, { pageIndex, fileId, number: count++ })
      if (record) records.push(record)
    }
  }
  return records
}

/** Resolves to undefined for an encrypted document, whose content is not taken out. */
async function readInfo(document: ViewerDocument) {
  const { info } = await document.getMetadata()
  return info.EncryptFilterName ? undefined : info
}
