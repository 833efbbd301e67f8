// Converts a picture of a drawn Word file to a form that the DOCX writer accepts.

/**
 * The types that the writer accepts, with their first bytes in Base64. The type that a Word file gives for a picture is
 * often wrong or missing.
 */
const WRITABLE_TYPES = [
  ['iVBORw0KGgo', 'image/png'],
  ['/9j/', 'image/jpeg'],
  ['R0lGOD', 'image/gif'],
] as const

/** Resolves to an empty text for a picture that the browser cannot show either, such as an old vector format. */
export async function pictureHtml(element: Element): Promise<string> {
  const address = element.getAttribute('src') ?? element.getAttribute('href')
  if (!address?.startsWith('data:')) return ''
  const { width, height } = element.clientWidth ? sizeOf(element) : element.getBoundingClientRect()
  const crop = cropOf(element)
  const data = address.slice(address.lastIndexOf(',') + 1)
  const type = WRITABLE_TYPES.find(([start]) => data.startsWith(start))?.[1]
  const source = type && !crop ? `data:${type};base64,${data}` : await redraw(address, crop)
  if (!source) return ''
  return `<img src="${source}" style="width:${Math.round(width)}px;height:${Math.round(height)}px">`
}

/** Returns the size without the transform by which the renderer enlarges a cropped picture. */
const sizeOf = ({ clientWidth, clientHeight }: Element) => ({ width: clientWidth, height: clientHeight })

/** Returns the top, right, bottom and left edge of the visible part, from 0 to 1. */
function cropOf(element: Element): number[] | undefined {
  const edges = /^rect\((.+)\)$/.exec((element as HTMLElement).style.clipPath)?.[1]
  return edges?.split(' ').map((edge) => Number.parseFloat(edge) / 100)
}

async function redraw(address: string, [top = 0, right = 1, bottom = 1, left = 0]: number[] = []) {
  const image = Object.assign(new Image(), { src: address })
  const isDrawable = await image.decode().then(
    () => true,
    () => false,
  )
  if (!isDrawable) return undefined
  const { naturalWidth, naturalHeight } = image
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, naturalWidth * (right - left))
  canvas.height = Math.max(1, naturalHeight * (bottom - top))
  canvas.getContext('2d')?.drawImage(image, -naturalWidth * left, -naturalHeight * top)
  return canvas.toDataURL()
}
