// Saves a web page in the library: its cover, its text and the whole page, as a visitor who is not signed in sees them.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { CodedError, failedReply } from '../../../base/errors/coded-error'
import { promiseWithTimeout } from '../../../base/timeout'
import type { LibraryFileRecord } from '../../../bridge/records'
import {
  appLogger,
  downloadRemoteFile,
  getCustomProxyAddress,
  type RequestGroup,
  replaceFile,
  writeJson,
} from '../../host'
import type { HiddenPage, HiddenPages } from '../../platform'
import { makeDocumentFolder } from '../disk/document-folder'
import { getLibraryPath, toLibraryRelative } from '../disk/files'
import { noteNewDocument } from '../disk/new-documents'

/**
 * This is also the size of the cover image, 1280 by 900 pixels.
 */
const PAGE_SIZE = { width: 1280, height: 900 }
const USER_AGENT =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/122.0.0.0 Safari/537.36'

/**
 * Each step has its own limit. With the two delays, a capture can wait on its page for up to 15 +
 * 1.5 + 5 + 5 + 5 + 1 + 10 = 42.5 seconds.
 */
const LOAD_TIMEOUT_MS = 15_000
const READ_TIMEOUT_MS = 5000
const ARCHIVE_TIMEOUT_MS = 10_000
/** Many pages load their content by script after the page itself has loaded. */
const COVER_DELAY_MS = 1500
/**
 * Comes on top of the cover's delay, so the archive is taken at least 2.5 seconds after the page
 * has loaded.
 */
const ARCHIVE_DELAY_MS = 1000
const MAX_ICON_BYTES = 1024 * 1024

/** The file beside a saved page that holds its record. */
export const LINK_RECORD = 'meta.json'

const READ_METADATA = `({
  title: document.title,
  description: document.querySelector('meta[name="description"]')?.content ?? '',
  favicon: ['icon', 'shortcut icon', 'apple-touch-icon']
    .map((rel) => document.querySelector('link[rel="' + rel + '"]')?.href)
    .find(Boolean) ?? '',
})`
const READ_TEXT = `document.body?.innerText ?? ''`

/** The scripts of the page can change the results of ours, so these are checked. */
const text = z.string().catch('')
/**
 * A field of the wrong type becomes "" without affecting the others. A result that is no object at
 * all still throws and ends the capture.
 */
const pageMetadata = z.object({ title: text, description: text, favicon: text })

/**
 * What the steps of one capture share. The id is the one that was free, not necessarily the one
 * requested, and the url is the normalized address.
 */
interface Capture {
  fileId: string
  url: string
  /** The library that was current when the capture began. The user may have switched since. */
  library: string
  folder: string
}

/**
 * A bad address or id rejects the request, since nothing exists yet that needs removing. Once the
 * folder is made, a failure removes it and comes back as a reply instead.
 */
export const linkRequests: RequestGroup = ({ platform }) => ({
  'file.saveLink': async (requestedId, address) => {
    const url = normalizeLinkUrl(address)
    const library = getLibraryPath()
    const capture = { url, library, ...(await makeLinkFolder(library, requestedId)) }
    try {
      // The await is needed: without it, a failed capture would bypass the catch below and leave
      // its folder behind.
      return await captureLink(platform.hiddenPages, capture)
    } catch (error) {
      appLogger.error('保存链接失败:', error)
      // A failed removal is only logged, so the reply still tells why the capture failed.
      await rm(capture.folder, { recursive: true, force: true }).catch((error) =>
        appLogger.warn('cleanup failed after save-link error', { url, error }),
      )
      return failedReply(error, 'linkNotSaved')
    }
  },
})

function normalizeLinkUrl(address: string): string {
  const text = address.trim()
  if (!text) throw new CodedError('addressInvalid', {}, { message: 'URL is required' })
  const { protocol, href } = URL.parse(text) ?? new URL(`https://${text}`)
  if (protocol !== 'http:' && protocol !== 'https:')
    throw new CodedError('addressInvalid', {}, { message: 'Only HTTP(S) URLs are supported' })
  return href
}

/**
 * Tries "id", "id-1", "id-1-1" and so on until a folder is new, and returns the id together with
 * its folder so that the two agree.
 */
async function makeLinkFolder(library: string, requestedId: string) {
  for (let fileId = requestedId; ; fileId += '-1') {
    const { folder, isNew } = await makeDocumentFolder(library, 'link', fileId)
    if (isNew) return { fileId, folder }
  }
}

async function captureLink(pages: HiddenPages, capture: Capture): Promise<LibraryFileRecord> {
  const page = await pages.open(capture.url, {
    size: PAGE_SIZE,
    userAgent: USER_AGENT,
    proxyServer: getCustomProxyAddress(),
    loadTimeout: { ms: LOAD_TIMEOUT_MS, message: timeoutMessage('load link page', LOAD_TIMEOUT_MS) },
  })
  // The page is closed before the error reaches the handler, thus before the folder is removed.
  try {
    return await storePage(page, capture)
  } finally {
    await page.close()
  }
}

/**
 * The record is written after the cover, text and archive, and the document is announced last, so
 * neither exists for a capture that failed midway. Except for the cover, a step that fails or
 * times out ends the whole capture.
 */
async function storePage(page: HiddenPage, capture: Capture): Promise<LibraryFileRecord> {
  const { fileId, url, library, folder } = capture
  await pause(COVER_DELAY_MS)
  const coverUrl = await storeCover(page, capture)
  const metadata = await raceWithTimeout(page.run(READ_METADATA), READ_TIMEOUT_MS, 'read link metadata')
  const { title, description, favicon } = pageMetadata.parse(metadata)
  const content = await raceWithTimeout(page.run(READ_TEXT), READ_TIMEOUT_MS, 'read link content')
  // The file holds a single JSON string, quotes included, which is "" for a page without a body.
  await writeJson(join(folder, 'content.json'), text.parse(content), 2)

  await pause(ARCHIVE_DELAY_MS)
  const archive = join(folder, 'page.mhtml')
  await replaceFile(archive, await raceWithTimeout(page.mhtml(), ARCHIVE_TIMEOUT_MS, 'save link page'))

  const now = Date.now()
  // Characters that file names can't hold become "-", so "A/B: why?" is named "A-B- why-". A title
  // that is empty or blank gives way to the host name.
  const record: LibraryFileRecord = {
    fileId,
    link: url,
    path: toLibraryRelative(library, archive),
    name: title.replace(/[\\/:*?"<>|]/g, '-').trim() || new URL(url).hostname,
    description,
    cTime: now,
    bTime: now,
    favicon,
    classify: 'link',
  }
  await writeJson(join(folder, LINK_RECORD), record, 2)
  noteNewDocument(library, folder)
  // An icon that is empty or a data: address stays in the record as it is, but isn't downloaded.
  if (favicon.startsWith('http')) {
    // Not awaited, so a slow icon doesn't delay the reply. The catch keeps a failure from becoming
    // an unhandled rejection.
    storeIcon(favicon, url, folder).catch((error) => appLogger.warn('下载favicon失败:', error))
  }
  return { ...record, coverUrl }
}

/** Returns the cover's path in the library, or "" when it can't be stored. A saved page is useful without a cover. */
async function storeCover(page: HiddenPage, { url, library, folder }: Capture): Promise<string> {
  const path = join(folder, 'cover.png')
  try {
    await replaceFile(path, await raceWithTimeout(page.png(), READ_TIMEOUT_MS, 'capture link cover'))
    return toLibraryRelative(library, path)
  } catch (error) {
    appLogger.warn('capture link cover failed', { url, error })
    return ''
  }
}

const storeIcon = (icon: string, page: string, folder: string) =>
  downloadRemoteFile(icon, join(folder, 'favicon.ico'), {
    request: { namedBy: page },
    // Checked while the bytes arrive, so an icon past 1,048,576 bytes fails without being received
    // in full.
    onProgress: (received) => {
      if (received > MAX_ICON_BYTES) throw new Error('The icon is larger than 1 MB')
    },
  })

const raceWithTimeout = <T>(operation: Promise<T>, ms: number, label: string) =>
  promiseWithTimeout(operation, ms, timeoutMessage(label, ms))

/**
 * Also used for loading, where the hidden page keeps the time itself, so that all the steps report
 * alike.
 */
const timeoutMessage = (label: string, ms: number) => `${label} timed out after ${ms}ms`
