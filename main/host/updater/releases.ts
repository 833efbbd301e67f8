// The latest release of the application's repository on GitHub, and its files.
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { RequestInit } from 'node-fetch'
import { z } from 'zod'
import { isLoopback } from '../../../base/loopback'
import type { UpdateInfo } from '../../../bridge/updates'
import { releaseApiUrl, updateRepositoryName, updateRepositoryOwner } from '../network/endpoints'
import { fetchInto, followRedirects, HttpStatusError } from '../network/remote-file'
import { placeFile } from '../store/place-file'
import { UpdateFailure } from './update-failure'

/**
 * Covers one text request as a whole: the timer starts before the first address is asked and is
 * not restarted for a redirect. The archive is not fetched through `fetchText`, so this limit
 * doesn't apply to it.
 */
const TEXT_TIMEOUT_MS = 30_000
const MAX_TEXT_BYTES = 5_000_000

/**
 * Each field may be missing or null, and `fetchLatestRelease` supplies the fallbacks. A field of
 * another type makes `parse` throw, so the check fails instead of going on with a malformed
 * record.
 */
const recordSchema = z.object({
  tag_name: z.string().nullish(),
  body_html: z.string().nullish(),
  draft: z.boolean().nullish(),
  prerelease: z.boolean().nullish(),
  assets: z
    .array(z.object({ name: z.string(), size: z.number(), browser_download_url: z.string() }))
    .nullish(),
})

export interface Release {
  info: UpdateInfo
  assets: NonNullable<z.infer<typeof recordSchema>['assets']>
}

export interface Download {
  path: string
  version: string
  sha512: string
}

export const hasReleaseRepository = Boolean(updateRepositoryOwner && updateRepositoryName)

export const archiveName = (version: string) => `sivu-${version}.zip`

/**
 * Returns undefined for drafts, pre-releases and tags that aren't versions, since the version is used as a folder name.
 */
export async function fetchLatestRelease(): Promise<Release | undefined> {
  if (!hasReleaseRepository) throw new UpdateFailure('noRepository', 'No release repository is named')
  const text = await fetchText(releaseApiUrl, 'application/vnd.github.html+json')
  const { tag_name, body_html, draft, prerelease, assets } = recordSchema.parse(JSON.parse(text))
  // The tag "v1.10.0" gives "1.10.0". A tag such as "2/../../elsewhere" fails the pattern below,
  // which allows only digits separated by single dots, and so does a missing tag, because at least
  // one digit is required.
  const version = tag_name?.replace(/^v/, '') ?? ''
  if (draft || prerelease || !/^\d+(\.\d+)*$/.test(version)) return undefined
  return { info: { version, releaseNotes: body_html ?? '' }, assets: assets ?? [] }
}

/** Creates the archive at `path` only if its digest is the published one. */
export async function downloadRelease(
  release: Release,
  path: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress(received: number, total: number): void },
): Promise<Download> {
  const { version } = release.info
  const archive = assetOf(release, archiveName(version))
  const digestFile = assetOf(release, `${archive.name}.sha512`)
  const digestLine = await fetchText(digestFile.browser_download_url, '*/*', signal)
  // Takes the digest from the start of the text, so a file name may follow it. The word boundary
  // rejects a longer run of hex digits, and lower case is needed because `verifyDigest` compares
  // with the lower-case output of `digest('hex')`.
  const sha512 = /^[0-9a-f]{128}\b/i.exec(digestLine)?.[0].toLowerCase()
  if (!sha512) throw new UpdateFailure('checksum', `${digestFile.name} holds no digest`)
  await placeFile(path, async (beside) => {
    await fetchInto(archive.browser_download_url, beside, {
      signal,
      request: secureRequest,
      // Falls back to the size in the release record when the response gives no total.
      onProgress: (received, total) => onProgress(received, total || archive.size),
    })
    // Must stay inside the callback, so that a mismatch rejects before the file has its final
    // name.
    await verifyDigest(beside, sha512)
  })
  return { path, version, sha512 }
}

/**
 * Streams the file through the hash, so a large archive is never held in memory as a whole.
 * `expected` must be lower-case hex. `unpackRelease` calls this again before it extracts.
 */
export async function verifyDigest(path: string, expected: string) {
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  const got = hash.digest('hex')
  if (got !== expected)
    throw new UpdateFailure('checksum', `sha512 checksum mismatch, expected ${expected}, got ${got}`)
}

/**
 * The name must match exactly. The kind `notFound` leads the user to the release page for a manual
 * download.
 */
function assetOf({ assets }: Release, name: string) {
  const asset = assets.find((one) => one.name === name)
  if (!asset) throw new UpdateFailure('notFound', `The release has no file "${name}" (404)`)
  return asset
}

async function fetchText(url: string, accept: string, signal?: AbortSignal): Promise<string> {
  const request = (address: string) => ({
    ...secureRequest(address),
    headers: { Accept: accept },
    size: MAX_TEXT_BYTES,
  })
  const timeout = AbortSignal.timeout(TEXT_TIMEOUT_MS)
  try {
    const response = await followRedirects(
      url,
      { request },
      signal ? AbortSignal.any([signal, timeout]) : timeout,
    )
    // The `await` keeps a failure while reading the body inside this `try`.
    return await response.text()
  } catch (error) {
    // Replaces the message but keeps the status, by which `toUpdateError` recognizes a 404.
    if (error instanceof HttpStatusError)
      throw new HttpStatusError(error.status, `HTTP request failed with status ${error.status}`)
    // After a timeout the reason of the timer is thrown, and not the general abort error. A cancel
    // by the caller leaves `timeout` untouched, so its own error passes through.
    throw timeout.aborted ? timeout.reason : error
  }
}

/**
 * Called for each redirect too. Throws without HTTPS, because the download is run, and its digest comes the same way.
 */
function secureRequest(url: string): RequestInit {
  const { protocol, host } = new URL(url)
  if (protocol === 'https:' || isLoopback(url)) return {}
  throw new Error(`Updates come only over HTTPS, not from ${protocol}//${host}`)
}
