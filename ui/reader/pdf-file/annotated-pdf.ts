// Makes the copy of a PDF that carries its annotations, for every program and for this one.
import {
  ParseSpeeds,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFString,
} from '@cantoo/pdf-lib'
import type { AnnotationRecord } from '../core/types'
import {
  getLegacyGeneratedAnnotationEntries,
  isSivuExportedAnnotation,
  type PageEntry,
} from './earlier-exports'
import { METADATA_KEY, toMetadata } from './own-metadata'
import { addEmbeddedAnnotation, type Look, type PageOfPdf } from './page-annotations'

export interface AnnotatedPdf {
  pdf: Uint8Array
  annotations: AnnotationRecord[]
  /** By the ids of the annotations. */
  looks: Map<string, Look>
}

export async function writeAnnotatedPdf({
  pdf: bytes,
  annotations,
  looks,
}: AnnotatedPdf): Promise<Uint8Array> {
  const pdf = await PDFDocument.load(bytes, { updateMetadata: false, parseSpeed: ParseSpeeds.Fastest })
  const pages = pdf.getPages().map((page, pageIndex): PageOfPdf => {
    const { x, y, width, height } = page.getMediaBox()
    return { pdf, page, pageIndex, box: [x, y, x + width, y + height] }
  })
  // What lies in the PDF from other programs stays there as it is.
  const own = annotations.filter(({ isExternal }) => !isExternal)
  removePreviouslyExportedSivuAnnotations(pages, own)
  writeSivuAnnotationsMetadata(pdf, annotations)
  for (const record of own) await addEmbeddedAnnotation((index) => pages[index], record, looks.get(record.id))
  return pdf.save({ objectsPerTick: Infinity, addDefaultPage: false, updateFieldAppearances: false })
}

function removePreviouslyExportedSivuAnnotations(
  pages: readonly PageOfPdf[],
  annotations: readonly AnnotationRecord[],
) {
  const expected = getLegacyGeneratedAnnotationEntries(annotations, (index) => pages[index]?.box)
  for (const { page, pageIndex } of pages) {
    const entries = page.node.Annots()
    for (let index = (entries?.size() ?? 0) - 1; index >= 0; index--) {
      const entry = entries?.lookup(index)
      if (entry instanceof PDFDict && isSivuExportedAnnotation(readEntry(entry), pageIndex, expected))
        entries?.remove(index)
    }
  }
}

function readEntry(dictionary: PDFDict): PageEntry {
  const get = (key: string) => dictionary.lookup(PDFName.of(key))
  const text = (value: unknown) =>
    value instanceof PDFString || value instanceof PDFHexString ? value.decodeText() : ''
  const [subtype, rect] = [get('Subtype'), get('Rect')]
  return {
    name: text(get('NM')),
    subtype: subtype instanceof PDFName ? subtype.decodeText() : '',
    rect: rect instanceof PDFArray ? numbersOf(rect) : [],
    contents: text(get('Contents')),
  }
}

const numbersOf = (array: PDFArray) =>
  Array.from({ length: array.size() }, (_, index) => array.lookup(index)).map((number) =>
    number instanceof PDFNumber ? number.asNumber() : 0,
  )

function writeSivuAnnotationsMetadata({ context }: PDFDocument, annotations: readonly AnnotationRecord[]) {
  const text = PDFHexString.fromText(toMetadata(annotations, new Date().toISOString()))
  const { trailerInfo } = context
  const info = context.lookup(trailerInfo.Info)
  if (info instanceof PDFDict) info.set(PDFName.of(METADATA_KEY), text)
  else trailerInfo.Info = context.register(context.obj({ [METADATA_KEY]: text }))
}
