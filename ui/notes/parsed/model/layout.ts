// Finds the places of a converted document's items in its PDF.
import { maxBy } from 'es-toolkit'
import { z } from 'zod/mini'
import type { BBox, PanelItem } from './parse-item'

export interface LayoutHighlight {
  pageIndex: number
  text: string
  /** In PDF user space, with the origin at the bottom left. */
  rects: BBox[]
  /** As the layout has it, with the origin at the top left. */
  bbox: BBox | undefined
  blockType: string
  blockIndex: number
}

const MIN_OVERLAP = 0.2

const box = z.tuple([z.number(), z.number(), z.number(), z.number()])
const text = z.catch(z.string(), '')
/** An array whose entries are all valid, or an empty one. */
const listOf = <T extends z.ZodMiniType>(entry: T) => z.catch(z.array(entry), [])
const lines = listOf(z.object({ bbox: box, spans: listOf(z.object({ content: text })) }))
const plainBlock = z.object({
  type: text,
  bbox: z.catch(z.optional(box), undefined),
  text,
  lines,
})
const block = z.extend(plainBlock, { blocks: listOf(plainBlock) })
const blocks = z.catch(z.optional(z.array(z.catch(z.optional(block), undefined))), undefined)
const page = z.object({
  page_size: z.array(z.number()).check(z.minLength(2)),
  para_blocks: blocks,
  preproc_blocks: blocks,
})
const layoutFile = z.object({ pdf_info: z.array(z.looseObject({ page_idx: z.number() })) })

export class Layout {
  /** A page is checked when it is needed: the layout of a book has a hundred thousand lines. */
  readonly #pages: Map<number, unknown>

  /** Without a valid layout file nothing is found. */
  constructor(file?: unknown) {
    const pages = layoutFile.safeParse(file).data?.pdf_info ?? []
    this.#pages = new Map(pages.map((one) => [one.page_idx, one]))
  }

  /** Returns the block with the item's index on its page or, if there is none, the one that overlaps it most. */
  locateParseItem({ page_idx, index, bbox }: PanelItem): LayoutHighlight | undefined {
    const highlights = this.#highlightsOf(page_idx)
    const scoreOf = (highlight?: LayoutHighlight) => (highlight?.bbox ? overlapOf(bbox, highlight.bbox) : 0)
    const best = maxBy(highlights, scoreOf)
    return highlights[index] ?? (scoreOf(best) > MIN_OVERLAP ? best : undefined)
  }

  #highlightsOf(pageIndex: number): (LayoutHighlight | undefined)[] {
    const { data } = page.safeParse(this.#pages.get(pageIndex))
    if (!data) return []
    const [, height = 0] = data.page_size
    return (data.para_blocks ?? data.preproc_blocks ?? []).map((one, blockIndex) => {
      const found = one && readBlock(one)
      if (!found) return undefined
      const rects = found.boxes.map(([x0, y0, x1, y1]): BBox => [x0, height - y1, x1, height - y0])
      return { pageIndex, text: found.text, rects, bbox: found.bbox, blockType: one.type, blockIndex }
    })
  }
}

function readBlock({ type, bbox, text, lines: ownLines, blocks: parts }: z.infer<typeof block>) {
  const isBarePicture = type === 'image' && !ownLines.length
  const caption = isBarePicture ? parts.find((part) => part.type === 'image_caption') : undefined
  const textLines = caption?.lines ?? ownLines
  if (!textLines.length) return bbox && { text: isBarePicture ? '' : text, boxes: [bbox], bbox }
  return {
    text: textLines.map(({ spans }) => spans.map(({ content }) => content).join(' ')).join(''),
    boxes: textLines.map((line) => line.bbox),
    bbox: bbox ?? caption?.bbox,
  }
}

/** Returns the shared area as a fraction of the area that the two boxes cover together. */
function overlapOf(a: BBox, b: BBox): number {
  const areaOf = ([x0, y0, x1, y1]: BBox) => Math.max(0, x1 - x0) * Math.max(0, y1 - y0)
  const shared = areaOf([
    Math.max(a[0], b[0]),
    Math.max(a[1], b[1]),
    Math.min(a[2], b[2]),
    Math.min(a[3], b[3]),
  ])
  return shared && shared / (areaOf(a) + areaOf(b) - shared)
}
