// Takes over the annotations that lie in a PDF, through the engine that has it open.

import { toImportedRecord } from '../../../base/pdf/imported-record'
import { METADATA_KEY, parseMetadata } from '../../../base/pdf/own-metadata'
import { normalizeImportedSivuAnnotations } from '../../../base/pdf/travelling-records'
import type { AnnotationRecord, ViewerDocument } from '../../../base/pdf/types'

/** Those of an earlier export, which can be edited again; else those of other programs, which only can be read. */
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
    // One after another: pages that are being drawn go first. A damaged one does not hide those behind it.
    const entries = await document.getPageAnnotations({ pageIndex }).catch(() => [])
    for (const entry of entries) {
      const record = toImportedRecord(entry, { pageIndex, fileId, number: count++ })
      if (record) records.push(record)
    }
  }
  return records
}

/** Undefined for an encrypted document: nothing is taken out of it. */
async function readInfo(document: ViewerDocument) {
  const { info } = await document.getMetadata()
  return info.EncryptFilterName ? undefined : info
}
