// Writes the annotations into a copy of a PDF, in a form for other programs and in one for this application.
import {
  ParseSpeeds,
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFPage,
  PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib'
import {
  getLegacyGeneratedAnnotationEntries,
  isSivuExportedAnnotation,
  type PageEntry,
  parseSivuAnnotationName,
} from '../../../base/pdf/earlier-exports'
import { METADATA_KEY, toMetadata } from '../../../base/pdf/own-metadata'
import type { AnnotationRecord } from '../../../base/pdf/types'
import { addEmbeddedAnnotation, type Look, type PageOfPdf } from './page-annotations'
import { type Permissions, toProtection } from './permissions'

export interface AnnotatedPdf {
  pdf: Uint8Array
  annotations: AnnotationRecord[]
  /** By annotation id. */
  looks: Map<string, Look>
  /** Null for a PDF without protection. */
  permissions: Permissions | null
}

export async function writeAnnotatedPdf({
  pdf: bytes,
  annotations,
  looks,
  permissions,
}: AnnotatedPdf): Promise<Uint8Array> {
  const pdf = permissions ? await loadProtected(bytes) : await PDFDocument.load(bytes, loadOptions)
  findChangesQuickly(pdf.context)
  const pages = pdf.getPages().map((page, pageIndex): PageOfPdf => {
    const { x, y, width, height } = page.getMediaBox()
    return { pdf, page, pageIndex, box: [x, y, x + width, y + height], earlier: new Map() }
  })
  // Annotations of other programs stay in the PDF as they are.
  const own = annotations.filter(({ isExternal }) => !isExternal)
  const hadMetadata = hasMetadata(pdf)
  const hasReleased = !hadMetadata && releaseUnknown(pages, own)
  const hasRemoved = removePreviouslyExportedSivuAnnotations(pages, own)
  const isFirstExport = !hadMetadata && !hasReleased && !hasRemoved
  writeSivuAnnotationsMetadata(pdf, annotations)
  for (const record of own) await addEmbeddedAnnotation((index) => pages[index], record, looks.get(record.id))
  releaseReplies(pages)
  const options = { objectsPerTick: Infinity, addDefaultPage: false, updateFieldAppearances: false }
  if (isFirstExport && !permissions && hasValidEnd(bytes)) return pdf.save(options)
  removeUnused(pdf)
  if (permissions) pdf.encrypt(toProtection(permissions))
  return pdf.save({ ...options, rewrite: true })
}

const loadOptions = {
  updateMetadata: false,
  parseSpeed: ParseSpeeds.Fastest,
  forIncrementalUpdate: true, // This keeps every byte of the document, and so its signatures.
}

/** Opens a protected document with the empty password that everybody has. */
async function loadProtected(bytes: Uint8Array): Promise<PDFDocument> {
  const pdf = await PDFDocument.load(bytes, { ...loadOptions, password: '' })
  // The library loses the trailer if the table of objects is compressed, but finds it without the password.
  const locked = await PDFDocument.load(bytes, { ...loadOptions, ignoreEncryption: true })
  const { Info, ID } = locked.context.trailerInfo
  Object.assign(pdf.context.trailerInfo, { Info, ID })
  return pdf
}

/**
 * For each change, the library searches the whole document for the object that has to be saved again. For many annotations
 * in a long book that takes minutes. So the objects are listed once; those that are added later are always saved.
 */
function findChangesQuickly(context: PDFContext) {
  const holders = new Map<unknown, PDFRef>()
  const list = (value: unknown, holder: PDFRef) => {
    if (!(value instanceof PDFDict || value instanceof PDFArray || value instanceof PDFStream)) return
    holders.set(value, holder)
    for (const part of partsOf(value, context)) list(part, holder)
  }
  for (const [reference, value] of context.enumerateIndirectObjects()) list(value, reference)
  context.registerObjectChange = (changed) => {
    const holder = holders.get(changed)
    if (holder) context.snapshot?.markRefForSave(holder)
  }
}

/**
 * Without metadata, the reader has taken the annotations of an earlier export for those of another program. So they stay
 * in the PDF, without the name by which they would be replaced.
 */
function releaseUnknown(pages: readonly PageOfPdf[], annotations: readonly AnnotationRecord[]): boolean {
  const ids = new Set(annotations.map(({ id }) => id))
  let hasReleased = false
  for (const { page } of pages) {
    for (const { entry } of entriesOf(page)) {
      const name = parseSivuAnnotationName(readEntry(entry).name)
      if (!name || ids.has(name.id)) continue
      entry.delete(PDFName.of('NM'))
      hasReleased = true
    }
  }
  return hasReleased
}

/** Returns whether there were any such annotations. */
function removePreviouslyExportedSivuAnnotations(
  pages: readonly PageOfPdf[],
  annotations: readonly AnnotationRecord[],
): boolean {
  let hasRemoved = false
  const expected = getLegacyGeneratedAnnotationEntries(annotations, (index) => pages[index]?.box)
  for (const { page, pageIndex, earlier } of pages) {
    for (const { entry, index, reference } of entriesOf(page)) {
      const found = readEntry(entry)
      if (!isSivuExportedAnnotation(found, pageIndex, expected)) continue
      page.node.Annots()?.remove(index)
      if (reference) earlier.set(found.name, reference)
      hasRemoved = true
    }
  }
  return hasRemoved
}

/**
 * Other programs hide replies to an annotation that is not in the page. So replies to a deleted one become notes of
 * their own, and its pop-up window is removed.
 */
function releaseReplies(pages: readonly PageOfPdf[]) {
  const deleted = new Set(pages.flatMap(({ earlier }) => [...earlier.values()]))
  if (!deleted.size) return
  const refersToDeleted = (entry: PDFDict, key: string) => {
    const target = entry.get(PDFName.of(key))
    return target instanceof PDFRef && deleted.has(target)
  }
  for (const { page } of pages) {
    for (const { entry, index } of entriesOf(page)) {
      if (refersToDeleted(entry, 'Parent')) page.node.Annots()?.remove(index)
      if (!refersToDeleted(entry, 'IRT')) continue
      for (const key of ['IRT', 'RT']) entry.delete(PDFName.of(key))
    }
  }
}

/** Returns the annotations from the last to the first, so that they can be removed on the way. */
function entriesOf({ node }: PDFPage) {
  const entries = node.Annots()?.asArray() ?? []
  return entries
    .map((value, index) => {
      const reference = value instanceof PDFRef ? value : undefined
      return { entry: node.context.lookup(value), index, reference }
    })
    .filter((found): found is typeof found & { entry: PDFDict } => found.entry instanceof PDFDict)
    .reverse()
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

const findInfo = ({ context }: PDFDocument) => {
  const info = context.lookup(context.trailerInfo.Info)
  return info instanceof PDFDict ? info : undefined
}

const hasMetadata = (pdf: PDFDocument) => Boolean(findInfo(pdf)?.has(PDFName.of(METADATA_KEY)))

function writeSivuAnnotationsMetadata(pdf: PDFDocument, annotations: readonly AnnotationRecord[]) {
  const text = PDFHexString.fromText(toMetadata(annotations, new Date().toISOString()))
  const { context } = pdf
  const info = findInfo(pdf)
  if (info) info.set(PDFName.of(METADATA_KEY), text)
  else context.trailerInfo.Info = context.register(context.obj({ [METADATA_KEY]: text }))
}

const END_BYTES = 1024

/**
 * Returns whether the file ends with a valid reference to its table of objects. Without that, an appended part does not
 * lead to it, and some programs show nothing at all.
 */
function hasValidEnd(bytes: Uint8Array): boolean {
  const textAt = (start: number) => String.fromCharCode(...bytes.subarray(start, start + END_BYTES))
  const [, place] = /startxref\s+(\d+)\s+%%EOF\s*$/.exec(textAt(Math.max(0, bytes.length - END_BYTES))) ?? []
  return place !== undefined && /^(xref|\d+ \d+ obj)/.test(textAt(Number(place)))
}

/** Removes unused objects. Otherwise the file would keep deleted annotations, and grow with each export. */
function removeUnused({ context }: PDFDocument) {
  const used = new Set<unknown>()
  const waiting: unknown[] = [context.trailerInfo.Root, context.trailerInfo.Info]
  while (waiting.length) {
    const value = waiting.pop()
    if (used.has(value)) continue
    if (value instanceof PDFRef) used.add(value)
    // Spread into one call, the parts could be too many arguments.
    for (const part of partsOf(value, context)) waiting.push(part)
  }
  for (const [reference] of context.enumerateIndirectObjects())
    if (!used.has(reference)) context.delete(reference)
}

function partsOf(value: unknown, context: PDFContext): readonly unknown[] {
  if (value instanceof PDFRef) return [context.lookup(value)]
  if (value instanceof PDFArray) return value.asArray()
  if (value instanceof PDFDict) return value.values()
  return value instanceof PDFStream ? [value.dict] : []
}
