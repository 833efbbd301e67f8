// Reads the data of a PDF's annotations within the engine's worker (see `patch.js`). The engine itself only returns
// their appearance.

import { partition } from 'es-toolkit'
import {
  getLegacyGeneratedAnnotationEntries,
  isSivuExportedAnnotation,
} from '../../../base/pdf/earlier-exports'
import { normalizeImportedSivuAnnotations } from '../../../base/pdf/exported-records'
import { METADATA_KEY, parseMetadata } from '../../../base/pdf/own-metadata'
import type { AnnotationRecord } from '../../../base/pdf/types'
import type { PageAnnotation } from '../../../base/pdf/viewer-page'

/** The parts of the engine's objects that are used here. */
interface Dictionary {
  get(key: string): unknown
  getArray(key: string): unknown
}

interface References {
  fetchIfRef(value: unknown): unknown
  trailer: Dictionary
}

interface EnginePage {
  pageIndex: number
  mediaBox: [number, number, number, number]
  xref: References
  /** Hidden annotations are left out. */
  annotations: unknown[]
}

type DecodeText = (bytes: string) => string

/** Leaves out damaged annotations, and links, of which a book can have thousands. */
export function readPageAnnotations(page: EnginePage, decodeText: DecodeText): PageAnnotation[] {
  const read = (entries: readonly unknown[]) =>
    entries.flatMap((entry) => readAnnotation(entry, page.xref, decodeText) ?? [])
  const others = read(page.annotations) // This also finds the reader's own ones.
  const own = read(ownAnnotations.get(page) ?? [])
  return [...others, ...own.map((annotation) => ({ ...annotation, isOwn: true as const }))]
}

function readAnnotation(
  entry: unknown,
  xref: References,
  decodeText: DecodeText,
): PageAnnotation | undefined {
  try {
    const dictionary = xref.fetchIfRef(entry)
    if (!isDictionary(dictionary) || readSubtype(dictionary) === 'Link') return undefined
    return readDictionary(dictionary, xref, decodeText)
  } catch {
    return undefined // The engine reports the error when it draws the page.
  }
}

function readDictionary(dictionary: Dictionary, xref: References, decodeText: DecodeText): PageAnnotation {
  const text = (key: string) => {
    const value = dictionary.get(key)
    return typeof value === 'string' ? decodeText(value) : ''
  }
  const lists = dictionary.getArray('InkList')
  return {
    subtype: readSubtype(dictionary),
    rect: toNumbers(dictionary.getArray('Rect')),
    quadPoints: toNumbers(dictionary.getArray('QuadPoints')),
    inkLists: Array.isArray(lists) ? lists.map((list) => toNumbers(xref.fetchIfRef(list))) : [],
    color: toNumbers(dictionary.getArray('C')),
    name: text('NM'),
    contents: text('Contents'),
    author: text('T'),
    modified: text('M'),
  }
}

const readSubtype = (dictionary: Dictionary) =>
  (dictionary.get('Subtype') as { name?: string } | undefined)?.name ?? ''

const isDictionary = (value: unknown): value is Dictionary =>
  typeof (value as Dictionary | undefined)?.getArray === 'function'

const toNumbers = (value: unknown): number[] => (Array.isArray(value) ? value.filter(Number.isFinite) : [])

// The reader's own annotations

let areOwnHidden = false

/**
 * Makes the engine ignore annotations that the reader's export has written. The reader shows its own records of them,
 * and deleted ones must not stay on the page. It doesn't take them out of a document that needs a password.
 */
export function hideOwnAnnotations(areHidden: boolean) {
  areOwnHidden = areHidden
}

/** The annotations that the engine ignores. */
const ownAnnotations = new WeakMap<EnginePage, unknown[]>()

export function withoutOwnAnnotations(
  entries: unknown[],
  page: EnginePage,
  decodeText: DecodeText,
): unknown[] {
  const { xref, pageIndex, mediaBox } = page
  const records = areOwnHidden && entries.length ? getExportedRecords(xref, decodeText) : undefined
  if (!records) return entries
  try {
    const expected = getLegacyGeneratedAnnotationEntries(records, (index) =>
      index === pageIndex ? mediaBox : undefined,
    )
    const [own, others] = partition(entries, (entry) => {
      const annotation = readAnnotation(entry, xref, decodeText)
      return Boolean(annotation && isSivuExportedAnnotation(annotation, pageIndex, expected))
    })
    ownAnnotations.set(page, own)
    return others
  } catch (error) {
    // An error here would stop the engine from drawing the page.
    console.warn(`The annotations of page ${pageIndex + 1} are left as they are:`, error)
    return entries
  }
}

const exportedRecords = new WeakMap<References, AnnotationRecord[] | undefined>()

/** Returns undefined when the reader can't use the records. The page itself then has to show the annotations. */
function getExportedRecords(xref: References, decodeText: DecodeText): AnnotationRecord[] | undefined {
  if (!exportedRecords.has(xref)) exportedRecords.set(xref, readExportedRecords(xref, decodeText))
  return exportedRecords.get(xref)
}

function readExportedRecords({ trailer }: References, decodeText: DecodeText) {
  try {
    const info = trailer.get('Info')
    const text = isDictionary(info) ? info.get(METADATA_KEY) : undefined
    const records = typeof text === 'string' ? parseMetadata(decodeText(text)) : undefined
    return records && normalizeImportedSivuAnnotations(records, '').filter(({ isExternal }) => !isExternal)
  } catch {
    return undefined // The metadata is damaged or not ours.
  }
}

// Notes

const YELLOW = [1, 0.85, 0.4]

/**
 * The appearance of notes that have none of their own. In other viewers an element over the page shows such notes,
 * which the reader doesn't have.
 */
export const noteLook = (color: ArrayLike<number> | null) => ({
  fillColor: color ? Array.from(color, (channel) => channel / 255) : YELLOW,
  fillAlpha: 1,
  strokeAlpha: 1,
  /**
   * Draws a tag with a notch, like the reader's own notes. The points are the corners: upper left, upper right, lower
   * left and lower right.
   */
  pointsCallback(content: string[], [left = 0, top = 0, right = 0, , , bottom = 0]: number[]) {
    const place = (x: number, y: number) => `${left + (right - left) * x} ${top - (top - bottom) * y}`
    content.push(
      `${place(0.2, 0)} m ${place(0.8, 0)} l ${place(0.8, 0.9)} l ${place(0.5, 0.75)} l ${place(0.2, 0.9)} l f`,
    )
    return [left, bottom, right, top]
  },
})
