// Pictures of pages that are laid out in a hidden frame.
import { promiseWithTimeout } from '../../../../base/timeout'
import { toDataUrl } from '../../../common/data-url'
import { withSealedFrame } from '../../../kit'

export const A4_WIDTH = 210 // millimetres
export const A4_HEIGHT = 297
export const MM_TO_PX = 3.7795275591 // at 96 pixels an inch

const PAGE_SIZE = { width: A4_WIDTH * MM_TO_PX, height: A4_HEIGHT * MM_TO_PX }

/**
 * Calls `draw` with a container of page size in a sealed frame, where the content of a document can neither load
 * anything nor change the styles of the window. The frame is removed afterwards.
 */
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

/** Adds CSS rules to the frame of the container. Styles inside the container override them. */
export function addStyles({ ownerDocument }: HTMLElement, rules: string) {
  const style = ownerDocument.createElement('style')
  style.textContent = rules
  ownerDocument.head.append(style)
}

/** The properties that matter on a page. Copying all of them for each element would block the window for seconds. */
const COPIED_STYLES = [
  ...['display', 'position', 'inset', 'float', 'box-sizing', 'overflow'],
  ...['flex', 'flex-flow', 'align-items', 'gap'],
  ...['width', 'height', 'min-height', 'max-width', 'margin', 'padding', 'border', 'border-radius'],
  ...['border-collapse', 'border-spacing', 'table-layout', 'vertical-align', 'list-style', 'column-count'],
  ...['font', 'color', 'background', 'opacity', 'text-align', 'text-indent', 'text-decoration'],
  ...['text-transform', 'line-height', 'letter-spacing', 'white-space', 'word-break', 'transform', 'zoom'],
]

const MAX_PAGE_WIDTH_PX = 2 * PAGE_SIZE.width // The width of A3 in landscape format. A document may declare any width.

/** Returns a PNG data URL of the element, cut off at the height of a page. */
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

/**
 * The capture fetches pictures from the main page, where the content policy of the frame doesn't apply. So only `blob:`
 * addresses are allowed, for which this returns false; others get an empty picture.
 */
const refuseOutsidePicture = async (address: string) => !address.startsWith('blob:') && EMPTY_PICTURE

const LOAD_TIMEOUT_MS = 10_000
/** The width of a captured page. A photograph in full size would make a cover of many megabytes. */
const LONGEST_SIDE_PX = 1600

/** Returns a PNG data URL of the picture on a white page, because covers are cropped to the shape of a page. */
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
