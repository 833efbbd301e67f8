// The complete records that travel in an exported PDF, beside the annotations that other programs see.
import type { ShownAnnotation } from '../core/types'

/** In the document information dictionary. */
export const METADATA_KEY = 'SivuAnnotations'
const SOURCE = 'sivu'

export const toMetadata = (annotations: readonly ShownAnnotation[], exportedAt: string) =>
  JSON.stringify({ source: SOURCE, version: 1, exportedAt, annotations }, (key, value) =>
    key === '_hidden' ? undefined : value,
  )
