// Reads the annotations in a PDF through the engine that has it open.

import { partition } from 'es-toolkit'
import { isTextMarkup } from '../../../base/pdf/annotation-kinds'
import { normalizeImportedSivuAnnotations } from '../../../base/pdf/exported-records'
import { toImportedRecord } from '../../../base/pdf/imported-record'
import { METADATA_KEY, parseMetadata } from '../../../base/pdf/own-metadata'
import {
  type AnnotationRecord,
  type DocumentInfo,
  hasPaths,
  type PageChar,
  type ViewerDocument,
} from '../../../base/pdf/types'
import { getTextInAreas } from '../core/area-text'
import { applyOutsideChanges, type PageEntry } from './outside-changes'

/**
 * Resolves to the annotations of an earlier export, which can be edited again, with the changes that other programs have
 * made to them, and to the annotations of other programs, which are read-only.
 */
export async function readPdfAnnotations(
  document: ViewerDocument,
  fileId: string,
): Promise<AnnotationRecord[]> {
  try {
    if (document.needsPassword) return [] // Its content is not stored where no password protects it.
    const { info } = await document.getMetadata()
    const { entries, unreadPages } = await readPages(document, fileId)
    const [own, others] = partition(entries, ({ annotation }) => Boolean(annotation.isOwn))
    const known = readMetadata(info, fileId)
    return [...applyOutsideChanges(known, own, unreadPages), ...(await addMarkedText(document, others))]
  } catch (error) {
    console.warn('[PDFReader][embedded-annotations-import-failed]', error)
    return []
  }
}

/**
 * Returns the records that the reader edits itself. Annotations of other programs are read from the pages, where they
 * may have changed.
 */
function readMetadata({ Custom }: DocumentInfo, fileId: string): AnnotationRecord[] {
  try {
    const text = Custom?.get(METADATA_KEY)
    const records = typeof text === 'string' ? parseMetadata(text) : undefined
    return normalizeImportedSivuAnnotations(records ?? [], fileId).filter(({ isExternal }) => !isExternal)
  } catch (error) {
    console.warn('[PDFReader][sivu-metadata-annotations-import-failed]', error)
    return []
  }
}

async function readPages(document: ViewerDocument, fileId: string) {
  const entries: PageEntry[] = []
  const unreadPages = new Set<number>()
  let count = 0
  for (let pageIndex = 0; pageIndex < document.numPages; pageIndex++) {
    // Pages are read one after another, so that the engine can draw visible pages in between. A damaged page does not
    // hide the annotations of later ones.
    const annotations = await document.getPageAnnotations({ pageIndex }).catch(() => undefined)
    if (!annotations) unreadPages.add(pageIndex)
    for (const annotation of annotations ?? []) {
      const imported = toImportedRecord(annotation, { pageIndex, fileId, number: count++ })
      if (imported) entries.push({ pageIndex, annotation, imported })
    }
  }
  return { entries, unreadPages }
}

/** Other programs store only where a mark is, and not the words under it. */
async function addMarkedText(document: ViewerDocument, entries: readonly PageEntry[]) {
  const records: AnnotationRecord[] = []
  let chars: { pageIndex: number; list: PageChar[] } | undefined
  for (const { pageIndex, imported } of entries) {
    const { type, position } = imported
    if (!isTextMarkup(type) || hasPaths(position)) {
      records.push(imported)
      continue
    }
    if (chars?.pageIndex !== pageIndex) {
      const page = await document.getPageData({ pageIndex }).catch(() => undefined)
      chars = { pageIndex, list: page?.chars ?? [] }
    }
    const text = getTextInAreas(chars.list, position.rects)
    records.push(text ? { ...imported, text } : imported)
  }
  return records
}
