// Reads the links of a page.
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import type { PageChar, PageOverlay, Rect, RectsPosition } from '../../base/pdf/types'

interface LinkAnnotation {
  subtype: string
  rect: Rect
  /** Eight numbers for each line of the link. */
  quadPoints?: ArrayLike<number>
  /**
   * An address that a browser may open. The engine puts programs, files and the like into other fields, which must
   * never be followed.
   */
  url?: string
  dest?: string | unknown[]
}

export async function readOverlays(document: PDFDocumentProxy, page: PDFPageProxy): Promise<PageOverlay[]> {
  const links = await readLinks(document, page)
  return links.flatMap(({ overlay }) => overlay ?? [])
}

/** Links that must not be followed have no overlay. */
export async function readLinks(
  document: PDFDocumentProxy,
  page: PDFPageProxy,
): Promise<{ rects: Rect[]; overlay?: PageOverlay }[]> {
  const annotations: LinkAnnotation[] = await page.getAnnotations()
  const links = annotations.filter(({ subtype }) => subtype === 'Link')
  return Promise.all(
    links.map(async (link) => ({
      rects: rectsOf(link),
      overlay: await toOverlay(document, link, page.pageNumber - 1),
    })),
  )
}

async function toOverlay(
  document: PDFDocumentProxy,
  link: LinkAnnotation,
  pageIndex: number,
): Promise<PageOverlay | undefined> {
  if (!link.url && !link.dest) return undefined
  const position: RectsPosition = { pageIndex, rects: rectsOf(link) }
  if (link.url) return { type: 'external-link', url: link.url, position }
  const destinationPosition = await findTarget(document, link.dest)
  return destinationPosition && { type: 'internal-link', position, destinationPosition }
}

function rectsOf({ rect, quadPoints }: LinkAnnotation): Rect[] {
  if (!quadPoints?.length) return [rect]
  const points = Array.from(quadPoints)
  return Array.from({ length: points.length / 8 }, (_, index) => {
    const quad = points.slice(index * 8, index * 8 + 8)
    const [xs, ys] = [quad.filter((_, place) => place % 2 === 0), quad.filter((_, place) => place % 2 === 1)]
    return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
  })
}

/** Returns the point to which a destination leads, or undefined when it leads nowhere. */
async function findTarget(
  document: PDFDocumentProxy,
  destination: LinkAnnotation['dest'],
): Promise<RectsPosition | undefined> {
  const target = typeof destination === 'string' ? await document.getDestination(destination) : destination
  if (!Array.isArray(target)) return undefined
  const [reference, kind, ...places] = target
  const pageIndex = await findPageIndex(document, reference)
  if (pageIndex === undefined) return undefined
  const [, , right, top] = (await document.getPage(pageIndex + 1)).view as Rect
  const [x, y] = pointOf((kind as { name: string })?.name, places)
  const point = [x ?? 0, y ?? top] as const
  return { pageIndex, rects: [[Math.min(point[0], right), point[1], Math.min(point[0], right), point[1]]] }
}

async function findPageIndex(document: PDFDocumentProxy, reference: unknown): Promise<number | undefined> {
  if (Number.isInteger(reference)) return reference as number
  try {
    return await document.getPageIndex(reference as never)
  } catch {
    return undefined // The page doesn't exist.
  }
}

/** Returns the left and top coordinates, as far as this kind of destination has them. */
function pointOf(kind: string | undefined, [first, second, , fourth]: unknown[]): (number | undefined)[] {
  const known = (value: unknown) => (typeof value === 'number' ? value : undefined)
  if (kind === 'XYZ') return [known(first), known(second)]
  if (kind === 'FitH' || kind === 'FitBH') return [undefined, known(first)]
  if (kind === 'FitV' || kind === 'FitBV') return [known(first), undefined]
  if (kind === 'FitR') return [known(first), known(fourth)]
  return []
}

/** Sets the `url` of each character that lies in an external link. */
export function markLinks(chars: readonly PageChar[], overlays: readonly PageOverlay[]) {
  for (const overlay of overlays) if (overlay.type === 'external-link') markLink(chars, overlay)
}

function markLink(chars: readonly PageChar[], { url, position }: PageOverlay & { type: 'external-link' }) {
  for (const char of chars) {
    const [x, y] = [(char.rect[0] + char.rect[2]) / 2, (char.rect[1] + char.rect[3]) / 2]
    const isInside = position.rects.some(([x1, y1, x2, y2]) => x >= x1 && x <= x2 && y >= y1 && y <= y2)
    if (isInside) char.url = url
  }
}
