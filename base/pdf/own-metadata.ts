// The complete records in the metadata of an exported PDF. Other programs only see the annotations in its pages.
import type { AnnotationRecord, ShownAnnotation } from './types'

/** The key in the document information dictionary. */
export const METADATA_KEY = 'SivuAnnotations'
const SOURCE = 'sivu'

/** `staysInPage` marks an annotation of another program, which the export leaves in the page as it is. */
export interface ExportedAnnotation extends ShownAnnotation {
  staysInPage?: true
}

export const toMetadata = (annotations: readonly AnnotationRecord[], exportedAt: string) =>
  JSON.stringify(
    { source: SOURCE, version: 1, exportedAt, annotations: annotations.map(toExported) },
    (key, value) => (key === '_hidden' ? undefined : value),
  )

/** An exported translation is a document of its own, so its annotations no longer refer to the translation. */
function toExported({ translateId, dualView, ...record }: AnnotationRecord): ExportedAnnotation {
  return record.isExternal ? { ...record, staysInPage: true } : record
}

/** Returns undefined when the metadata isn't ours. Throws when the text is damaged. Doesn't check the entries. */
export function parseMetadata(text: string): ExportedAnnotation[] | undefined {
  const { source, annotations } = (JSON.parse(text) ?? {}) as Record<string, unknown>
  return source === SOURCE && Array.isArray(annotations) ? annotations : undefined
}
