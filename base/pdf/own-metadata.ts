// The complete records that travel in an exported PDF, beside the annotations that other programs see.
import type { AnnotationRecord, ShownAnnotation } from './types'

/** In the document information dictionary. */
export const METADATA_KEY = 'SivuAnnotations'
const SOURCE = 'sivu'

/** An annotation of another program goes on to lie in the pages as it is. */
export interface TravellingAnnotation extends ShownAnnotation {
  staysInPage?: true
}

export const toMetadata = (annotations: readonly AnnotationRecord[], exportedAt: string) =>
  JSON.stringify(
    { source: SOURCE, version: 1, exportedAt, annotations: annotations.map(toTravel) },
    (key, value) => (key === '_hidden' ? undefined : value),
  )

/** The copy is a document by itself, also that of a translation. */
function toTravel({ translateId, dualView, ...record }: AnnotationRecord): TravellingAnnotation {
  return record.isExternal ? { ...record, staysInPage: true } : record
}

/** Undefined when it is not ours. Fails when the text is damaged. What is in the list may still be anything. */
export function parseMetadata(text: string): TravellingAnnotation[] | undefined {
  const { source, annotations } = (JSON.parse(text) ?? {}) as Record<string, unknown>
  return source === SOURCE && Array.isArray(annotations) ? annotations : undefined
}
