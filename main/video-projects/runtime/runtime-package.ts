// Downloads the archive that contains the video tool, and knows the digest that it must have.
import { constants, existsSync } from 'node:fs'
import { copyFile, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import {
  appLogger,
  ensureFolder,
  fetchInto,
  HttpStatusError,
  isUnconfiguredEndpoint,
  pluginPackageBaseUrl,
  resolveResourcePath,
} from '../../host'

/**
 * Read once when the module loads, so later changes to the environment have no effect here.
 */
const { SIVU_HYPERFRAMES_RUNTIME_URL, SIVU_HYPERFRAMES_RUNTIME_SHA256 } = process.env

/** Created by `npm run setup`. */
const localPackage = resolveResourcePath(
  '../video-runtime/hyperframes-cli.zip',
  './resources/video-runtime/hyperframes-cli.zip',
)

/** In the order in which they are tried. */
export function hyperframesRuntimeUrls(): string[] {
  const system = process.platform === 'win32' ? 'win' : 'mac'
  const serverUrl = `${pluginPackageBaseUrl}/hyperframes-cli-${system}.zip`
  return [
    ...(SIVU_HYPERFRAMES_RUNTIME_URL ? [SIVU_HYPERFRAMES_RUNTIME_URL] : []),
    ...(isUnconfiguredEndpoint(serverUrl) ? [] : [serverUrl]),
    ...(existsSync(localPackage) ? [pathToFileURL(localPackage).href] : []),
  ]
}

/** Throws when no digest is configured, because an unchecked package would run with the user's rights. */
export async function expectedDigest(): Promise<string> {
  // The variable wins over the file beside the local package. A missing file counts as an empty
  // digest and so ends in the error below.
  const digest =
    SIVU_HYPERFRAMES_RUNTIME_SHA256 || (await readFile(`${localPackage}.sha256`, 'utf8').catch(() => ''))
  if (!digest.trim()) {
    throw new Error('No SHA-256 digest is known for the runtime. Name it in SIVU_HYPERFRAMES_RUNTIME_SHA256.')
  }
  // Lower case without surrounding whitespace, so "AB12" with a line break becomes "ab12".
  return digest.trim().toLowerCase()
}

/**
 * Tries the addresses in order and stops at the first success. When all fail, the error of the
 * last one is thrown; the message below is thrown only when there is no address at all.
 */
export async function downloadRuntimeZip(path: string): Promise<void> {
  let failure: unknown = new Error(
    'There is no Hyperframes runtime to install yet. "npm run setup" makes it.',
  )
  for (const url of hyperframesRuntimeUrls()) {
    appLogger.info('Downloading Hyperframes runtime:', url)
    try {
      // The await matters: without it a rejected download would leave the loop at once, and the
      // next address wouldn't be tried.
      return await downloadUrlToFile(url, path)
    } catch (error) {
      appLogger.warn('Failed to download Hyperframes runtime:', error)
      failure = error
    }
  }
  throw failure
}

async function downloadUrlToFile(url: string, path: string): Promise<void> {
  await ensureFolder(dirname(path))
  // The flag asks for a copy-on-write clone, and falls back to an ordinary copy where the file
  // system has none.
  if (url.startsWith('file:')) return copyFile(fileURLToPath(url), path, constants.COPYFILE_FICLONE)
  await fetchInto(url, path).catch((error) => {
    // Only a status error gets the short message, with the original as its cause. Others, such as
    // a lost connection, pass unchanged.
    if (!(error instanceof HttpStatusError)) throw error
    throw new Error(`Download failed with HTTP ${error.status}`, { cause: error })
  })
}
