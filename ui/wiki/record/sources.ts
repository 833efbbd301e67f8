/*
 * Turns library files into wiki sources through normalizeSource, so that new sources get the same
 * defaults as loaded ones. Files without an id are skipped, and every source takes the first
 * chosen subject.
 */
import type { LibraryFileRecord, Time } from '../../common/types'
import type { SubjectId } from './labels'
import { normalizeSource } from './normalize'
import type { WikiSource } from './types'

export const buildSources = (files: readonly LibraryFileRecord[], subjectIds: SubjectId[]): WikiSource[] =>
  files
    .filter(({ fileId }) => fileId)
    .map((file) =>
      normalizeSource({
        fileId: file.fileId,
        fileName: file.name,
        workspaceId: file.workspaceId,
        path: file.path,
        classify: file.classify,
        subjectId: subjectIds[0] ?? 'other',
        lastModifiedAt: getFileModifiedAt(file),
      }),
    )

export const getFileModifiedAt = ({
  mTime,
  cTime,
}: Pick<LibraryFileRecord, 'mTime' | 'cTime'>): number | undefined => toPositive(mTime) ?? toPositive(cTime)

/** Converts a time to milliseconds, since older records contain texts or objects. */
function toPositive(time: Time | undefined): number | undefined {
  // An unreadable time gives NaN, which fails the comparison just as 0 does, so cTime is tried
  // next.
  const milliseconds = time === undefined ? 0 : new Date(time).getTime()
  return milliseconds > 0 ? milliseconds : undefined
}
