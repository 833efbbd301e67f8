import type { Sivu } from '../../common/host'
import { parseContentList, parseContentListV2 } from './model/content-list'
import { Layout } from './model/layout'
import type { ParseItem } from './model/parse-item'

const PER_PAGE_LIST = 'content_list_v2.json'

/** Prefers the per-page list. Throws the flat list's error when neither can be read. */
export async function loadParseContent(host: Pick<Sivu, 'file'>, contentPath: string): Promise<ParseItem[]> {
  const v2ContentPath = buildSiblingPath(contentPath, PER_PAGE_LIST)
  const paths = { v2ContentPath, primaryContentPath: contentPath }
  let v2Error: unknown
  try {
    const pages = await readJson(host, v2ContentPath)
    if (pages !== null) return parseContentListV2(pages) // Our own converter doesn't write this file.
  } catch (error) {
    v2Error = error
    console.warn('[MDPanel][content-list-v2-fallback]', { ...paths, error })
  }
  try {
    return parseContentList(await readJson(host, contentPath))
  } catch (legacyError) {
    console.error('[MDPanel][content-list-legacy-failed]', { ...paths, v2Error, legacyError })
    throw legacyError
  }
}

export const loadLayoutContents = async (host: Pick<Sivu, 'file'>, contentPath: string) =>
  new Layout(await readJson(host, buildSiblingPath(contentPath, 'layout.json')))

/** Returns null for a missing file. The host sends the file as text: megabytes of small objects are slow to send. */
const readJson = async (host: Pick<Sivu, 'file'>, path: string): Promise<unknown> =>
  JSON.parse(String(await host.file.readFile(path, 'utf-8')))

const buildSiblingPath = (path: string, name: string) => path.replace(/[^\\/]*$/, name)
