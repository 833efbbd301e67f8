// The temp folder holds data that the window has made and needs as a file for a while.
import { rm } from 'node:fs/promises'
import { cleanFileName } from '../../../base/file-names'
import type { VoiceAsset } from '../../../bridge/records'
import { ensureFolder, getAppPaths, type Handlers, inside, replaceFile } from '../../host'

export const tempFileRequests = {
  'file.getTempDir': ensureTempFolder,
  'file.saveTempFile': async (bytes, name) =>
    saveBytes(await ensureTempFolder(), bytes, name, `temp-${Date.now()}`),
  'clear-temp-dir': () => rm(getAppPaths().temp.path, { recursive: true, force: true, maxRetries: 3 }),
} satisfies Handlers

export async function ensureTempFolder(): Promise<string> {
  const { path } = getAppPaths().temp
  await ensureFolder(path)
  return path
}

/** Replaces an existing file of that name. `fallback` is used when the name is missing or has no allowed character. */
export async function saveBytes(
  folder: string,
  data: unknown,
  name: string | undefined,
  fallback: string,
): Promise<VoiceAsset> {
  const bytes = toBytes(data)
  const fileName = cleanFileName(name ?? '') || fallback
  const path = inside(folder, fileName)
  if (!path) throw new Error(`"${fileName}" is no name for a file`)
  await replaceFile(path, bytes)
  return { path, fileName }
}

/** The window sends bytes in each of these forms. */
function toBytes(data: unknown): Uint8Array {
  if (data instanceof Uint8Array) return data
  if (data instanceof ArrayBuffer) return new Uint8Array(data)
  if (Array.isArray(data)) return Uint8Array.from(data)
  throw new Error('Unsupported temp file payload')
}
