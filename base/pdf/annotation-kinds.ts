// A new kind of annotation begins here. The compiler then names every place that has to know it.

export type AnnotationType = 'highlight' | 'underline' | 'note' | 'text' | 'image' | 'ink'

interface AnnotationKind {
  /** It marks running text line by line, also over a page break. The other kinds stand on a page by themselves. */
  marksText: boolean
  /** Its position holds strokes; that of the others holds rectangles. */
  isDrawn: boolean
  /** The subtypes of a PDF that become this kind. It is written as the first one. */
  pdfSubtypes: readonly [string, ...string[]]
  /** Marks are written in a paler colour instead of a transparent one: not every program knows the latter. */
  exportedOpacity: number
}

/** On the page, whether it is shown light or dark, or exported. */
export const HIGHLIGHT_FILL_OPACITY = 0.4

/** The reader's toolbar shows them in this order. */
export const annotationKinds = {
  highlight: {
    marksText: true,
    isDrawn: false,
    pdfSubtypes: ['Highlight'],
    exportedOpacity: HIGHLIGHT_FILL_OPACITY,
  },
  underline: { marksText: true, isDrawn: false, pdfSubtypes: ['Underline'], exportedOpacity: 0.8 },
  note: { marksText: false, isDrawn: false, pdfSubtypes: ['Text'], exportedOpacity: 0.6 },
  text: { marksText: false, isDrawn: false, pdfSubtypes: ['FreeText'], exportedOpacity: 1 },
  image: { marksText: false, isDrawn: false, pdfSubtypes: ['Square', 'Stamp'], exportedOpacity: 1 },
  ink: { marksText: false, isDrawn: true, pdfSubtypes: ['Ink'], exportedOpacity: 1 },
} as const satisfies Record<AnnotationType, AnnotationKind>

type Kinds = typeof annotationKinds
export type TextMarkup = {
  [Type in AnnotationType]: Kinds[Type]['marksText'] extends true ? Type : never
}[AnnotationType]

export const annotationTypes = Object.keys(annotationKinds) as AnnotationType[]

export const isTextMarkup = (type: AnnotationType): type is TextMarkup => annotationKinds[type].marksText

/** Undefined for a kind of another version or program. Areas were once stored as screenshots. */
export function toAnnotationType(name: unknown): AnnotationType | undefined {
  return name === 'screenshot' ? 'image' : annotationTypes.find((type) => type === name)
}
