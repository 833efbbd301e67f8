// What lies beside a PDF in the library. Each part is read by itself: a damaged one keeps nobody from reading the others.
import type { DocumentPlace } from '../../../../bridge/records'
import { getLocalFileUrl } from '../../../common/addresses'
import { host } from '../../../common/host'
import type { LibraryFileRecord } from '../../../common/types'

/**
 * By its address, since a large scan takes more than a second through the bridge. What a link brings into the library from
 * elsewhere has none.
 */
export async function readDocument({ path, workspaceId }: DocumentPlace, fullPath: string) {
  const response = await fetch(getLocalFileUrl(fullPath), { cache: 'no-store' }).catch(() => undefined)
  if (response?.ok) return readBytes(response)
  return host.file.readFileUint8(path, false, workspaceId)
}

/** Straight into their place. `arrayBuffer()` collects the bytes first and then copies all of them. */
async function readBytes({ body, headers }: Response): Promise<Uint8Array> {
  let bytes = new Uint8Array(Number(headers.get('content-length')))
  const reader = body?.getReader({ mode: 'byob' })
  for (let count = 0; reader && count < bytes.length; ) {
    const { value } = await reader.read(bytes.subarray(count))
    if (!value?.length) throw new Error('The file became shorter while it was read')
    bytes = new Uint8Array(value.buffer) // Each call takes the memory away and gives it back.
    count += value.length
  }
  return bytes
}

/** The first call gets what has begun already. */
export function readOnce<T>(begun: Promise<T>, begin: () => Promise<T>): () => Promise<T> {
  let first: Promise<T> | undefined = begun
  return () => {
    const answer = first ?? begin()
    first = undefined
    return answer
  }
}

/** A part that is stored as a list of pairs. */
export async function readPairs<Key, Value>(file: LibraryFileRecord, part: string): Promise<Map<Key, Value>> {
  try {
    return new Map((await readPart(file, part)) as [Key, Value][] | null)
  } catch (error) {
    console.error(`"${part}" of a document could not be read:`, error)
    return new Map()
  }
}

/** Null when it has never been stored. From the document's own workspace, which may be another than the current one. */
export async function readPart({ path, workspaceId }: LibraryFileRecord, part: string): Promise<unknown> {
  const parts = await host.file.readFileData(path, part, workspaceId)
  return parts[part]
}
