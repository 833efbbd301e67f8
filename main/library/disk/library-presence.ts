// A missing library is not an empty one. Whoever took it for empty would store an empty list over the real one when the
// drive comes back.
import { CodedError } from '../../../base/errors/coded-error'
import { pathExists } from '../../host'

export async function requireLibraryFolder(library: string): Promise<void> {
  if (!(await pathExists(library))) throw new CodedError('libraryMissing', { path: library })
}

/** For reads that take a missing file for an empty one. The drive may go or come during the read, hence two checks. */
export async function readInLibrary<T>(library: string, read: () => Promise<T>): Promise<T> {
  await requireLibraryFolder(library)
  const content = await read()
  await requireLibraryFolder(library)
  return content
}

/** Says so when a write fails because the library is missing, instead of naming a temporary file. */
export async function writtenInLibrary<T>(library: string, writing: Promise<T>): Promise<T> {
  try {
    return await writing
  } catch (error) {
    await requireLibraryFolder(library)
    throw error
  }
}
