// Reads a PDF and the data stored with it in the library. Each part is read by itself, so that a damaged one does not
// affect the others.
import type { DocumentPlace } from '../../../../bridge/records'
import { host } from '../../../common/host'
import type { LibraryFileRecord } from '../../../common/types'

/**
 * Fetches the document from its address, because the bridge needs more than a second for a large scan. If that fails, the
 * host's error says why, for instance that a link leads out of the library.
 */
export async function readDocument({ path, workspaceId }: DocumentPlace, fullPath: string) {
  const response = await fetch(host.getFileAddress(fullPath), { cache: 'no-store' }).catch(() => undefined)
  if (response?.ok) return readBytes(response)
  return host.file.readFileUint8(path, false, workspaceId)
}

/** Reads the bytes directly into one array. `arrayBuffer()` would collect them first and then copy them all. */
async function readBytes({ body, headers }: Response): Promise<Uint8Array> {
  let bytes = new Uint8Array(Number(headers.get('content-length')))
  const reader = body?.getReader({ mode: 'byob' })
  for (let count = 0; reader && count < bytes.length; ) {
    const { value } = await reader.read(bytes.subarray(count))
    if (!value?.length) throw new Error('The file became shorter while it was read')
    bytes = new Uint8Array(value.buffer) // Each read takes over the buffer and returns it.
    count += value.length
  }
  return bytes
}

/** Returns a function whose first call gets the value that is already being read. */
export function readOnce<T>(begun: Promise<T>, begin: () => Promise<T>): () => Promise<T> {
  let first: Promise<T> | undefined = begun
  return () => {
    const answer = first ?? begin()
    first = undefined
    return answer
  }
}

/** Reads a part that is stored as a list of pairs. Resolves to an empty map if that fails. */
export async function readPairs<Key, Value>(file: LibraryFileRecord, part: string): Promise<Map<Key, Value>> {
  try {
    return new Map((await readPart(file, part)) as [Key, Value][] | null)
  } catch (error) {
    console.error(`"${part}" of a document could not be read:`, error)
    return new Map()
  }
}

/**
 * Resolves to null if the part has never been stored. Reads from the workspace of the document, which may not be the
 * current one. `isForEditing` is for the reader who changes the part and stores it.
 */
export async function readPart(
  { path, workspaceId }: LibraryFileRecord,
  part: string,
  isForEditing = false,
): Promise<unknown> {
  const parts = await host.file.readFileData(path, part, workspaceId, isForEditing)
  return parts[part]
}
