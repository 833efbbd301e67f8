import { isRecord, textOf } from '../../base/values'
import type { LibraryFileRecord } from './types'

export type ParsePaths = Record<'contentPath' | 'extractedPath' | 'mdPath' | 'imagePath', string>

/** A missing path is empty. Text files have `parseData` too, without any of these. */
export function parsePathsOf(file: Pick<LibraryFileRecord, 'parseData'> | undefined): ParsePaths {
  const data = isRecord(file?.parseData) ? file.parseData : {}
  return {
    contentPath: textOf(data.contentPath),
    extractedPath: textOf(data.extractedPath),
    mdPath: textOf(data.mdPath),
    imagePath: textOf(data.imagePath),
  }
}

export const hasParseResult = (file?: Pick<LibraryFileRecord, 'parseData'>) =>
  Boolean(parsePathsOf(file).contentPath)
