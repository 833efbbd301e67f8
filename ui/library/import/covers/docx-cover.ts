// The cover of a DOCX file: the first picture on its first page, else that page itself.
import { validateBase64 } from './base64'
import {
  A4_HEIGHT,
  A4_WIDTH,
  addStyles,
  capture,
  convertBlobImageToBase64,
  onHiddenPage,
} from './page-picture'

/** The first page never holds more blocks, and drawing a whole thesis would block the window for seconds. */
const MAX_PAGE_BLOCKS = 100

/** Word stores the size of the page at the end of the document, so the excerpt of a long one lacks it. */
const DEFAULT_PAGE = `section { width: ${A4_WIDTH}mm; min-height: ${A4_HEIGHT}mm; padding: 1in }`

export function getDocxCover(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return onHiddenPage({}, async (container) => {
    const { parseAsync, renderDocument } = await import('docx-preview')
    const document = await parseAsync(new Blob([bytes]), OPTIONS)
    document.documentPart.body.children.splice(MAX_PAGE_BLOCKS)
    addStyles(container, DEFAULT_PAGE)
    container.append(...(await renderDocument(document, OPTIONS)))
    const picture = await readFirstPicture(container)
    if (picture) return picture
    const [cover] = await renderDocxThumbnails(container, 1)
    const { isValid, error } = validateBase64(cover)
    if (!cover || !isValid) throw new Error(`封面图base64格式无效: ${error}`)
    return cover
  })
}

const OPTIONS = {
  inWrapper: true,
  hideWrapperOnPrint: true,
  experimental: true,
  ignoreLastRenderedPageBreak: false,
  renderFooters: false,
  // Parts written in HTML would get frames of their own, which a capture cannot draw.
  renderAltChunks: false,
}

const PAGES = '.docx-wrapper > section'

async function readFirstPicture(container: HTMLElement): Promise<string | undefined> {
  const image = container.querySelector(PAGES)?.querySelector<HTMLImageElement>('img[src^="blob:"]')
  if (!image) return undefined
  try {
    const picture = await convertBlobImageToBase64(image)
    const { isValid, error } = validateBase64(picture)
    if (isValid) return picture
    console.warn('blob图片转换后格式无效:', error)
  } catch (error) {
    console.warn('blob图片转换失败:', error) // an old vector format, for instance
  }
  return undefined
}

/** Returns pictures of the pages that are drawn in the container, or only of the page `pageNumber`, counted from 1. */
export async function renderDocxThumbnails(container: HTMLElement, pageNumber?: number): Promise<string[]> {
  const pages = [...container.querySelectorAll<HTMLElement>(PAGES)]
  return Promise.all((pageNumber ? pages.slice(pageNumber - 1, pageNumber) : pages).map(capture))
}
