/*
 * Reads the paths of a conversion's result files from a library record as four strings, and counts
 * the record as converted once `contentPath` is not empty.
 */
import { isRecord, textOf } from '../../../base/values'
import type { PdfParseResult } from '../../../bridge/plugins'
import type { LibraryFileRecord } from '../../common/types'

export type ParsePaths = Pick<PdfParseResult, 'contentPath' | 'extractedPath' | 'mdPath' | 'imagePath'>

/** A missing path is empty. Text files have `parseData` too, without any of these. */
export function parsePathsOf(file: LibraryFileRecord | undefined): ParsePaths {
  // Anything but a record becomes an empty object, so the reads below cannot throw.
  const data = isRecord(file?.parseData) ? file.parseData : {}
  return {
    contentPath: textOf(data.contentPath),
    extractedPath: textOf(data.extractedPath),
    mdPath: textOf(data.mdPath),
    imagePath: textOf(data.imagePath),
  }
}

export const hasParseResult = (file?: LibraryFileRecord) => Boolean(parsePathsOf(file).contentPath)
