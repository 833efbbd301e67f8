// A new kind of annotation is added here. The compiler then reports every place that has to handle it.

export type AnnotationType = 'highlight' | 'underline' | 'note' | 'text' | 'image' | 'ink'

interface AnnotationKind {
  /**
   * True for kinds that mark running text line by line, also across a page break. The others have a place on one page.
   */
  marksText: boolean
  /** True for kinds whose position consists of strokes instead of rectangles. */
  isDrawn: boolean
  /** The PDF subtypes that are imported as this kind. Exports use the first one. */
  pdfSubtypes: readonly [string, ...string[]]
  /** Exports blend the colour with white by this opacity, because not every program supports transparency. */
  exportedOpacity: number
}

/** Applies to light and dark pages and to exports. */
export const HIGHLIGHT_FILL_OPACITY = 0.4

/** The reader's toolbar shows them in this order. */
export const annotationKinds = {
  highlight: {
    marksText: true,
    isDrawn: false,
    pdfSubtypes: ['Highlight'],
    exportedOpacity: HIGHLIGHT_FILL_OPACITY,
  },
  underline: {
    marksText: true,
    isDrawn: false,
    pdfSubtypes: ['Underline', 'Squiggly', 'StrikeOut'],
    exportedOpacity: 0.8,
  },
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

/** Returns undefined for kinds of other versions or programs. Earlier versions called an area "screenshot". */
export function toAnnotationType(name: unknown): AnnotationType | undefined {
  return name === 'screenshot' ? 'image' : annotationTypes.find((type) => type === name)
}
