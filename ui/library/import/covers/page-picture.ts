// Pictures of pages that are laid out where nobody sees them.
import { promiseWithTimeout } from '../../../../base/timeout'
import { toDataUrl } from '../../../common/data-url'
import { withSealedFrame } from '../../../kit'

export const A4_WIDTH = 210 // millimetres
export const A4_HEIGHT = 297
export const MM_TO_PX = 3.7795275591 // 96 a inch

const PAGE_SIZE = { width: A4_WIDTH * MM_TO_PX, height: A4_HEIGHT * MM_TO_PX }

/** Lends a container of the size of a page in a sealed frame: what a document brings along loads and restyles nothing. */
export function onHiddenPage<T>(
  style: Partial<CSSStyleDeclaration>,
  draw: (page: HTMLElement) => Promise<T>,
): Promise<T> {
  return withSealedFrame(PAGE_SIZE, (content) => {
    const page = content.createElement('div')
    Object.assign(page.style, { width: `${PAGE_SIZE.width}px`, height: `${PAGE_SIZE.height}px`, ...style })
    content.body.append(page)
    return draw(page)
  })
}

/** The rules hold in the container's whole frame, and give way to those that the container itself holds. */
export function addStyles({ ownerDocument }: HTMLElement, rules: string) {
  const style = ownerDocument.createElement('style')
  style.textContent = rules
  ownerDocument.head.append(style)
}

/** What pages are drawn with. To copy every property of every element would hold the window up for seconds. */
const COPIED_STYLES = [
  ...['display', 'position', 'inset', 'float', 'box-sizing', 'overflow', 'flex', 'align-items', 'gap'],
  ...['width', 'height', 'min-height', 'max-width', 'margin', 'padding', 'border', 'border-radius'],
  ...['border-collapse', 'border-spacing', 'table-layout', 'vertical-align', 'list-style', 'column-count'],
  ...['font', 'color', 'background', 'opacity', 'text-align', 'text-indent', 'text-decoration'],
  ...['text-transform', 'line-height', 'letter-spacing', 'white-space', 'word-break', 'transform', 'zoom'],
]

const MAX_PAGE_WIDTH_PX = 2 * PAGE_SIZE.width // A3 sideways; a document may claim any width.

/** A PNG of the element as data URL. What is longer than a page is cut off. */
export async function capture(element: HTMLElement): Promise<string> {
  const { domToBlob } = await import('modern-screenshot')
  const { top } = element.getBoundingClientRect()
  const height = Math.min(element.offsetHeight, PAGE_SIZE.height)
  const isOnPage = (node: Node) =>
    node.nodeType !== Node.ELEMENT_NODE || (node as Element).getBoundingClientRect().top - top < height
  const picture = await domToBlob(element, {
    type: 'image/png',
    scale: 2,
    height,
    filter: isOnPage,
    font: false,
    includeStyleProperties: COPIED_STYLES,
    fetchFn: refuseOutsidePicture,
    width: Math.min(element.offsetWidth, MAX_PAGE_WIDTH_PX),
  })
  return toDataUrl(picture)
}

const EMPTY_PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

/** The capture fetches pictures itself, from the main page, where the frame's policy doesn't hold. False lets it. */
const refuseOutsidePicture = async (address: string) => !address.startsWith('blob:') && EMPTY_PICTURE

const LOAD_TIMEOUT_MS = 10_000
/** As wide as a captured page; a photograph in full size would be a cover of many megabytes. */
const LONGEST_SIDE_PX = 1600

/** A PNG data URL of a page that shows the whole picture: places for covers cut off what is wider or higher. */
export async function convertBlobImageToBase64(image: HTMLImageElement): Promise<string> {
  await loaded(image)
  const { naturalWidth, naturalHeight } = image
  const pageHeight = Math.max(naturalHeight, (naturalWidth * A4_HEIGHT) / A4_WIDTH)
  const scale = Math.min(1, LONGEST_SIDE_PX / pageHeight)
  const [width, height] = [naturalWidth * scale, naturalHeight * scale]
  const canvas = document.createElement('canvas')
  canvas.height = Math.ceil(pageHeight * scale)
  canvas.width = Math.ceil((canvas.height * A4_WIDTH) / A4_HEIGHT)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法获取canvas上下文')
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, (canvas.width - width) / 2, (canvas.height - height) / 2, width, height)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  if (!picture) throw new Error('绘制图片失败')
  return toDataUrl(picture)
}

async function loaded(image: HTMLImageElement) {
  const decoded = image.decode().catch((cause) => {
    throw new Error('图片加载失败', { cause })
  })
  await promiseWithTimeout(decoded, LOAD_TIMEOUT_MS, '图片加载超时')
}
