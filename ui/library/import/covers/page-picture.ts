// Pictures of pages that are laid out where nobody sees them.
import { toDataUrl } from '../../../common/data-url'

export const A4_WIDTH = 210 // millimetres
export const A4_HEIGHT = 297
export const MM_TO_PX = 3.7795275591 // 96 a inch

/** Enough for a page on the screen, and far from every window. */
const OUT_OF_SIGHT_PX = -9999

/** Lends a container of the size of a page, and takes it away again. */
export async function onHiddenPage<T>(
  style: Partial<CSSStyleDeclaration>,
  draw: (page: HTMLElement) => Promise<T>,
) {
  const page = document.createElement('div')
  Object.assign(page.style, {
    position: 'absolute',
    top: `${OUT_OF_SIGHT_PX}px`,
    left: `${OUT_OF_SIGHT_PX}px`,
    width: `${A4_WIDTH * MM_TO_PX}px`,
    height: `${A4_HEIGHT * MM_TO_PX}px`,
    ...style,
  })
  // Neither the keyboard nor a screen reader may find it.
  page.inert = true
  document.body.append(page)
  try {
    return await draw(page)
  } finally {
    page.remove()
  }
}

/** What pages are drawn with. To copy every property of every element would hold the window up for seconds. */
const COPIED_STYLES = [
  ...['display', 'position', 'inset', 'float', 'box-sizing', 'overflow', 'flex', 'align-items', 'gap'],
  ...['width', 'height', 'min-height', 'max-width', 'margin', 'padding', 'border', 'border-radius'],
  ...['border-collapse', 'border-spacing', 'table-layout', 'vertical-align', 'list-style', 'column-count'],
  ...['font', 'color', 'background', 'opacity', 'text-align', 'text-indent', 'text-decoration'],
  ...['text-transform', 'line-height', 'letter-spacing', 'white-space', 'word-break', 'transform', 'zoom'],
]

/** A PNG of the element as data URL. What is longer than a page is cut off. */
export async function capture(element: HTMLElement): Promise<string> {
  const { domToBlob } = await import('modern-screenshot')
  const { top } = element.getBoundingClientRect()
  const height = Math.min(element.offsetHeight, A4_HEIGHT * MM_TO_PX)
  const isOnPage = (node: Node) =>
    !(node instanceof HTMLElement) || node.getBoundingClientRect().top - top < height
  const picture = await domToBlob(element, {
    ...{ type: 'image/png', scale: 2, height, filter: isOnPage },
    ...{ font: false, includeStyleProperties: COPIED_STYLES },
  })
  return toDataUrl(picture)
}

const LOAD_TIMEOUT_MS = 10_000
/** As wide as a captured page; a photograph in full size would be a cover of many megabytes. */
const LONGEST_SIDE_PX = 1600

/** The picture as a PNG data URL. */
export async function convertBlobImageToBase64(image: HTMLImageElement): Promise<string> {
  await loaded(image)
  const scale = Math.min(1, LONGEST_SIDE_PX / Math.max(image.naturalWidth, image.naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(image.naturalWidth * scale)
  canvas.height = Math.ceil(image.naturalHeight * scale)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法获取canvas上下文')
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  if (!picture) throw new Error('绘制图片失败')
  return toDataUrl(picture)
}

async function loaded(image: HTMLImageElement) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('图片加载超时')), LOAD_TIMEOUT_MS)
  })
  const decoded = image.decode().catch((cause) => {
    throw new Error('图片加载失败', { cause })
  })
  await Promise.race([decoded, timeout]).finally(() => clearTimeout(timer))
}
