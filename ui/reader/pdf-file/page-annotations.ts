// Writes annotations as standard dictionaries into the pages of a PDF, where any program finds them.
import {
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  type PDFPage,
  type PDFRef,
  PDFString,
} from '@cantoo/pdf-lib'
import { annotationKinds, isTextMarkup, toAnnotationType } from '../../../base/pdf/annotation-kinds'
import { getAnnotationExportColor, hexToRgbArray } from '../../../base/pdf/colors'
import { getAnnotationContents, withWholeCharacters } from '../../../base/pdf/contents'
import { getSivuAnnotationName } from '../../../base/pdf/earlier-exports'
import { getPositionBoundingRect, unionRects } from '../../../base/pdf/geometry'
import { clamp, growRect, normalizeRect, normalizeRects, rectToQuadPoints } from '../../../base/pdf/rects'
import {
  type AnnotationRecord,
  type AnnotationType,
  hasPaths,
  type PageRotation,
  type PathsPosition,
  type Rect,
  type RectsPosition,
  type TextMarkup,
} from '../../../base/pdf/types'
import { PDF_NOTE_DIMENSIONS } from '../constants'
import { createInkAppearance, createMarkupAppearance, createPictureAppearance } from './appearances'

/** The parts of an annotation's appearance that only the window can create, not the worker. */
export interface Look {
  /** PNG of a text box. */
  picture?: Uint8Array
  /** The rotation of underlined text. */
  textRotation?: PageRotation
}

/**
 * What the writers need to know of one page. Rectangles are fitted to `box`, and `pageIndex`
 * becomes part of each annotation's name. `earlier` is shared by all calls for the page and
 * shrinks as they write, so what is left at the end was not written again.
 */
export interface PageOfPdf {
  pdf: PDFDocument
  page: PDFPage
  pageIndex: number
  box: Rect
  /**
   * By name: the annotations of an earlier export that are not yet written again. They keep their references, because
   * other programs may have added replies to them.
   */
  earlier: Map<string, PDFRef>
}

/**
 * Used when a text box has no font size, or one that is zero or not a number.
 */
const FONT_SIZE = 14
const INK_WIDTH = 2
/**
 * Without it, viewers show an annotation on the screen but leave it out in print.
 */
const PRINTED = 4 // a flag

/**
 * pdf-lib turns a plain string into a PDF name and skips undefined values. Text therefore has to
 * come as a string object, from `textString` or `literalString`.
 */
type Entries = Record<
  string,
  PDFObject | string | number | boolean | readonly number[] | number[][] | undefined
>

/**
 * Required, because `addAnnotationDict` finds the earlier reference by this name.
 */
interface Named {
  NM: PDFString | PDFHexString
}

/** Adds an annotation to its page. Annotations without a valid page or position are left out. */
export async function addEmbeddedAnnotation(
  getPage: (pageIndex: number) => PageOfPdf | undefined,
  record: AnnotationRecord,
  look: Look = {},
) {
  // Paths go to the ink writer first, which leaves only positions with rectangles for the rest.
  // Then the other kinds go to their entry in `writers`, and text markup is written here, once for
  // each page that it touches.
  const { position } = record
  const type = toAnnotationType(record.type)
  const page = getPage(position.pageIndex)
  if (!page || !type) return
  if (hasPaths(position)) return addInkAnnotation(page, record, position)
  if (!isTextMarkup(type)) return writers[type]?.(page, record, position, look)
  addMarkupAnnotation(page, { ...record, type }, position.rects, look)
  // The lines after a page break become a second annotation on the following page. If there is no
  // such page, only the first part is written.
  const next = position.nextPageRects && getPage(position.pageIndex + 1)
  if (next) addMarkupAnnotation(next, { ...record, type }, position.nextPageRects, look)
}

/**
 * A writer may return a promise, which `addEmbeddedAnnotation` passes on, so that its caller can
 * wait until a picture is embedded.
 */
type Writer = (
  page: PageOfPdf,
  record: AnnotationRecord,
  position: RectsPosition,
  look: Look,
) => void | Promise<void>

/** Null for ink, which has paths instead of rectangles and is written by `addInkAnnotation`. */
const writers: Record<Exclude<AnnotationType, TextMarkup>, Writer | null> = {
  note: addTextNoteAnnotation,
  text: addFreeTextAnnotation,
  image: addSquareAnnotation,
  ink: null,
}

function addMarkupAnnotation(
  page: PageOfPdf,
  record: AnnotationRecord & { type: TextMarkup },
  lines: Rect[] = [],
  { textRotation = 0 }: Look,
) {
  // Without a usable rectangle there is no union, and the mark is left out.
  const rects = normalizeRects(lines, page.box)
  const rect = unionRects(rects)
  if (!rect) return
  const color = getAnnotationExportColor(record)
  const look = createMarkupAppearance(page.pdf, { type: record.type, rects, rect, color, textRotation })
  // `Rect` surrounds the whole mark, while `QuadPoints` keeps the lines apart: two lines give one
  // rectangle and 16 numbers.
  addAnnotationDict(page, {
    Subtype: annotationKinds[record.type].pdfSubtypes[0],
    Rect: rect,
    QuadPoints: rects.flatMap(rectToQuadPoints),
    C: color,
    CA: 1,
    ca: 1,
    AP: look && normalAppearance(page.pdf, look),
    NM: nameOf(record, page),
    Contents: textString(getAnnotationContents(record)),
    T: textString(record.authorName),
    M: dateOf(record),
  })
}

function addTextNoteAnnotation(page: PageOfPdf, record: AnnotationRecord, { rects }: RectsPosition) {
  const rect = normalizeNoteRect(normalizeRect(rects?.[0], page.box), page.box)
  if (!rect) return
  // There is no appearance, so each viewer draws its own icon, in its own size. `isSamePlace`
  // allows for that when the note is read back.
  addAnnotationDict(page, {
    Subtype: annotationKinds.note.pdfSubtypes[0],
    Rect: rect,
    C: getAnnotationExportColor(record),
    Contents: textString(getAnnotationContents(record)),
    T: textString(record.authorName),
    NM: nameOf(record, page),
    Name: 'Comment',
    Open: false,
    M: dateOf(record),
  })
}

/** Returns a square with the same centre, moved into the page. */
function normalizeNoteRect(rect: Rect | undefined, box: Rect): Rect | undefined {
  if (!rect) return undefined
  const [x, y] = [0, 1].map((axis) => {
    const [low, high] = [box[axis] as number, box[axis + 2] as number]
    const centre = ((rect[axis] as number) + (rect[axis + 2] as number)) / 2
    // With a side of 20 on a page from 0 to 600, a centre at 595 gives min(585, 580) = 580, so the
    // square ends at the edge; a centre at 5 gives max(0, -5) = 0. The lower edge is applied last
    // and wins if the page is smaller than the square.
    return Math.max(low, Math.min(centre - PDF_NOTE_DIMENSIONS / 2, high - PDF_NOTE_DIMENSIONS))
  }) as [number, number]
  return normalizeRect([x, y, x + PDF_NOTE_DIMENSIONS, y + PDF_NOTE_DIMENSIONS], box)
}

async function addFreeTextAnnotation(
  page: PageOfPdf,
  record: AnnotationRecord,
  position: RectsPosition,
  { picture }: Look,
) {
  const [box] = position.rects ?? []
  // `rect` is the upright area around the text box, which a turned box does not fill. The
  // appearance needs both, the box to place the picture and this one as its bounds.
  const rect = normalizeRect(getPositionBoundingRect(position), page.box)
  if (!box || !rect) return
  const { fontSize, rotation = 0 } = position
  // The `DA` string spells the colour out in numbers, so #ff0080 becomes "1.000 0.000 0.502 rg".
  const color = hexToRgbArray(record.color).map((channel) => channel.toFixed(3))
  // Without a picture the text box is still written, and viewers have to draw its text from
  // `Contents` and `DA`.
  const image = picture && (await page.pdf.embedPng(picture)).ref
  const look = image && createPictureAppearance(page.pdf, { picture: image, box, rotation, rect })
  addAnnotationDict(page, {
    Subtype: annotationKinds.text.pdfSubtypes[0],
    Rect: rect,
    Contents: textString(record.text || record.comment),
    DA: literalString(`/Helv ${Number(fontSize) || FONT_SIZE} Tf ${color.join(' ')} rg`),
    Border: [0, 0, 0],
    Q: 0,
    T: textString(record.authorName),
    NM: nameOf(record, page),
    M: dateOf(record),
    AP: look && normalAppearance(page.pdf, look),
  })
}

/**
 * Puts only a frame, two units wide, into the page, and no picture.
 */
function addSquareAnnotation(page: PageOfPdf, record: AnnotationRecord, { rects }: RectsPosition) {
  const rect = normalizeRect(rects?.[0], page.box)
  if (!rect) return
  addAnnotationDict(page, {
    Subtype: annotationKinds.image.pdfSubtypes[0],
    Rect: rect,
    C: hexToRgbArray(record.color),
    Border: [0, 0, 2],
    Contents: textString(getAnnotationContents(record)),
    T: textString(record.authorName),
    NM: nameOf(record, page),
    M: dateOf(record),
  })
}

function addInkAnnotation(page: PageOfPdf, record: AnnotationRecord, position: PathsPosition) {
  const { box } = page
  const width = Number(position.width) || INK_WIDTH
  // A stroke is a flat list of x and y in turn. [1, 2] becomes [1, 2, 1, 2], and [1, 2, 3, 4, 5]
  // loses the 5, which has no partner.
  const strokes = position.paths.filter(isStroke).map((path) => {
    // A dot is stored as two equal points.
    const pairs = path.length < 4 ? [...path, ...path] : path.slice(0, path.length - (path.length % 2))
    // The remainder is the axis, 0 for x and 1 for y, so each number is kept within the right
    // edges of the page.
    return pairs.map((value, index) => clamp(value, box, index % 2))
  })
  const area = getPositionBoundingRect({ ...position, paths: strokes })
  // The points run along the middle of the line, so the area grows by the line width, or by 2 for
  // thinner ones; otherwise the rectangle would cut off the edges of the stroke.
  const rect = area && normalizeRect(growRect(area, Math.max(INK_WIDTH, width)), box)
  if (!rect) return
  const color = hexToRgbArray(record.color)
  addAnnotationDict(page, {
    Subtype: annotationKinds.ink.pdfSubtypes[0],
    Rect: rect,
    InkList: strokes,
    C: color,
    Border: [0, 0, width],
    Contents: textString(getAnnotationContents(record)),
    T: textString(record.authorName),
    NM: nameOf(record, page),
    M: dateOf(record),
    AP: normalAppearance(page.pdf, createInkAppearance(page.pdf, { strokes, width, color, rect })),
  })
}

const isStroke = (path: unknown): path is number[] => Array.isArray(path) && path.length >= 2

function addAnnotationDict({ pdf, page, earlier }: PageOfPdf, entries: Entries & Named) {
  const dictionary = pdf.context.obj({ Type: 'Annot', F: PRINTED, ...entries } as Parameters<
    typeof pdf.context.obj
  >[0])
  // The name may be a literal or a hexadecimal string, and `earlier` has the decoded text as its
  // key.
  const name = entries.NM.decodeText()
  const reference = earlier.get(name) ?? pdf.context.nextRef()
  // A second annotation of the same name then gets a new reference and does not overwrite the
  // first.
  earlier.delete(name)
  pdf.context.assign(reference, dictionary)
  // This also adds a reused reference, so the page must no longer list it at this point, or it
  // would appear twice.
  ensureAnnotsArray(page).push(reference)
}

function ensureAnnotsArray({ node }: PDFPage) {
  const annotations = node.Annots() ?? node.context.obj([])
  // A new array does not belong to the page yet, and what is added to it would be lost without
  // this.
  node.set(PDFName.of('Annots'), annotations)
  return annotations
}

const normalAppearance = ({ context }: PDFDocument, form: PDFRef) => context.obj({ N: form })

/**
 * The page index gives the two parts of a mark across a page break different names, though they
 * share one record.
 */
const nameOf = (record: AnnotationRecord, { pageIndex }: PageOfPdf) =>
  literalString(getSivuAnnotationName(record, pageIndex))

const dateOf = ({ dateModified, dateCreated }: AnnotationRecord) =>
  literalString(dateModified || dateCreated || new Date().toISOString())

/**
 * Hexadecimal strings can hold any character. Halves of surrogate pairs are replaced first, and
 * `isSameText` does the same when it compares the note with its record.
 */
const textString = (text: string | undefined) => PDFHexString.fromText(withWholeCharacters(text || ''))

/**
 * Returns a literal string, or a hexadecimal one for other characters, which ids and dates of imported annotations may
 * contain.
 */
const literalString = (text: string) =>
  /^[ -~]*$/.test(text) ? PDFString.of(text.replace(/[\\()]/g, '\\$&')) : PDFHexString.fromText(text)
