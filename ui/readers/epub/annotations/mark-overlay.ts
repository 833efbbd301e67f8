// Draws the annotations of one drawn chapter, in an SVG over its frame that covers all pages and takes no pointer
// events.

import type { TextMarkup } from '../../../../base/pdf/types'
import type { DrawnChapter } from '../view/book-view'
import { rangeOf } from '../view/cfi'
import css from './marks.module.css'
import { boxesOfPieces, isInside, originalPieces } from './text-pieces'

export interface Mark {
  id: string
  /** "translate" is a quoted passage, which is shown for a moment. */
  type: TextMarkup | 'translate'
  color: string
  cfiRange: string
}

const SVG = 'http://www.w3.org/2000/svg'
const UNDERLINE_PX = 2
const BORDER_GAP_PX = 2

export class MarkOverlay {
  readonly #picture = svgElement('svg', { class: css.overlay, 'aria-hidden': 'true' })
  /** By CFI. Measuring is slow, so the boxes are kept until the layout changes. */
  readonly #boxes = new Map<string, DOMRect[]>()
  #drawn: { mark: Mark; boxes: DOMRect[] }[] = []

  constructor(private readonly frame: DrawnChapter) {
    this.#picture.toggleAttribute('data-fixed-layout', frame.chapter.isFixedLayout)
    frame.element.append(this.#picture)
  }

  clearLayout() {
    this.#boxes.clear()
  }

  /** Draws the marks. Those whose place does not exist are skipped. */
  draw(marks: Mark[], selectedId: string | undefined) {
    this.#drawn = marks
      .map((mark) => ({ mark, boxes: this.#measure(mark.cfiRange) }))
      .filter(({ boxes }) => boxes.length > 0)
    const groups = this.#drawn.map(({ mark, boxes }) => this.#shape(mark, boxes, mark.id === selectedId))
    this.#picture.replaceChildren(...groups)
  }

  /** Returns the topmost mark at the position of an event in the frame. */
  markAt(event: MouseEvent): Mark | undefined {
    return this.#drawn.findLast(({ boxes }) => isInside(event, boxes))?.mark
  }

  #measure(cfiRange: string): DOMRect[] {
    const known = this.#boxes.get(cfiRange)
    if (known) return known
    const range = rangeOf(cfiRange, this.frame.content)
    const boxes = range ? boxesOfPieces(originalPieces(range)) : []
    this.#boxes.set(cfiRange, boxes)
    return boxes
  }

  #shape({ id, type, color, cfiRange }: Mark, boxes: DOMRect[], isSelected: boolean): SVGElement {
    const { isLine, fallbackColor } = looks[type]
    const group = svgElement('g', {
      class: `${type}-annotation`,
      'data-id': id,
      'data-type': type,
      'data-cfi-range': cfiRange,
      color: color || fallbackColor,
    })
    const areas = isLine ? boxes.map((box) => this.#underline(box)) : boxes
    group.append(svgElement('path', { class: isLine ? css.line : css.area, d: outline(areas) }))
    if (isSelected) group.append(...borders(boxes).map(toBorder))
    return group
  }

  #underline({ x, y, width, height }: DOMRect): DOMRect {
    return this.frame.isVertical
      ? new DOMRect(x + width, y, UNDERLINE_PX, height)
      : new DOMRect(x, y + height, width, UNDERLINE_PX)
  }
}

const looks: Record<Mark['type'], { isLine: boolean; fallbackColor: string }> = {
  highlight: { isLine: false, fallbackColor: 'yellow' },
  underline: { isLine: true, fallbackColor: 'blue' },
  translate: { isLine: false, fallbackColor: 'yellow' },
}

const outline = (boxes: DOMRect[]) =>
  boxes.map(({ x, y, width, height }) => `M${x} ${y}h${width}v${height}h${-width}z`).join('')

/**
 * Returns one box around the lines of each column. A single box around a mark that continues in the next column would
 * cover both columns.
 */
function borders(boxes: DOMRect[]): DOMRect[] {
  const joined: DOMRect[] = []
  for (const box of boxes) {
    const last = joined.at(-1)
    if (last && box.bottom > last.top) joined[joined.length - 1] = union(last, box)
    else joined.push(box)
  }
  return joined
}

function union(a: DOMRect, b: DOMRect) {
  const [left, top] = [Math.min(a.left, b.left), Math.min(a.top, b.top)]
  return new DOMRect(left, top, Math.max(a.right, b.right) - left, Math.max(a.bottom, b.bottom) - top)
}

const toBorder = ({ x, y, width, height }: DOMRect) =>
  svgElement('rect', {
    class: `border-rect ${css.border}`,
    x: x - BORDER_GAP_PX,
    y: y - BORDER_GAP_PX,
    width: width + 2 * BORDER_GAP_PX,
    height: height + 2 * BORDER_GAP_PX,
  })

function svgElement(tag: string, attributes: Record<string, string | number | undefined>): SVGElement {
  const element = document.createElementNS(SVG, tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  return element
}
