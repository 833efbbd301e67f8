import type { SelectionRange, TextMarkup } from '../../../../../base/pdf/types'
import { getHighlightWithTextCursor, getUnderlineWithTextCursor } from '../input/cursors'
import { setTextLayerSelection } from '../input/text-layer-selection'
import type { Layer } from '../layer'
import type { Ends } from '../selected-pages'
import {
  getLineSelectionRanges,
  getModifiedSelectionRanges,
  getSelectionRanges,
  getWordSelectionRanges,
} from '../selection'
import type { PointPosition } from '../shapes'
import type { Gesture, PressedPointer } from './gesture'

const cursors: Record<TextMarkup, (color?: string) => string> = {
  highlight: getHighlightWithTextCursor,
  underline: getUnderlineWithTextCursor,
}

/**
 * Selects text by letters, after a double press by words, and after a triple press by lines. A marking tool then marks
 * it.
 */
export class SelectText implements Gesture {
  readonly selectsText = true
  #pressed?: PointPosition
  /** The earlier selection, if a press with Shift extends it. */
  #extended: readonly SelectionRange[] = []
  #unit: 'letters' | 'words' | 'lines' = 'letters'
  #selected?: Selected
  #hasMoved = false
  #isMarking = false
  #isReading = false

  constructor(
    private readonly layer: Layer,
    private readonly markup?: TextMarkup,
  ) {}

  get cursor() {
    const { color } = this.layer.tool
    return this.markup ? cursors[this.markup](color) : 'text'
  }

  /** While the pages are still being read, the passed text is not known yet. */
  get isTriggered() {
    return this.layer.hasSelectedText || (this.#hasMoved && this.#isReading)
  }

  press(at: PointPosition, { detail, shiftKey }: MouseEvent) {
    const { selection } = this.layer
    this.#pressed = at
    if (detail > 1) this.#unit = detail === 2 ? 'words' : 'lines'
    if (this.#unit === 'letters' && shiftKey) this.#extended = selection
    this.#select(at)
  }

  move({ nearest }: PressedPointer) {
    this.#hasMoved = true
    this.#select(nearest)
  }

  #select(at: PointPosition) {
    const { layer } = this
    const { position } = this.#extended.find(({ anchor }) => anchor) ?? {}
    const anchorPage = position?.pageIndex ?? this.#pressed?.pageIndex ?? at.pageIndex
    const head = layer.selectedPages.onSideOf(anchorPage, at)
    layer.host.pinPageData([anchorPage, head.pageIndex])
    layer.selectText(this.#rangesTo(head))
    layer.selectionEnds = [anchorPage, head.pageIndex]
    this.#selected = { ranges: layer.selection, head, ends: layer.selectionEnds }
    if (!this.#isReading && !layer.selectedPages.isRead(this.#selected.ends)) this.#readPages()
  }

  /**
   * Reads the pages between the ends of the selection that have never been displayed, and then selects their text too.
   */
  #readPages() {
    const { layer } = this
    const getEnds = () =>
      this.#isMarking || layer.selection === this.#selected?.ranges ? this.#selected?.ends : undefined
    this.#isReading = true
    const reading = layer.selectedPages.read(getEnds).then(() => {
      this.#isReading = false
      if (layer.selectionReading === reading) layer.selectionReading = undefined
      const { head, ranges } = this.#selected as Selected
      if (layer.selection !== ranges) return
      layer.selectText(this.#rangesTo(head))
      this.#selected = { ...(this.#selected as Selected), ranges: layer.selection }
      if (!layer.gesture && !this.markup) layer.openSelectionPopup()
    })
    layer.selectionReading = reading
  }

  #rangesTo(at: PointPosition): SelectionRange[] {
    const pages = this.layer.selectedPages
    const pressed = this.#pressed ?? at
    if (this.#unit === 'words') return getWordSelectionRanges(pages, pressed, at)
    if (this.#unit === 'lines') return getLineSelectionRanges(pages, pressed, at)
    return this.#extended.length
      ? getModifiedSelectionRanges(pages, this.#extended, at)
      : getSelectionRanges(pages, pressed, at)
  }

  commit() {
    const { layer, markup } = this
    if (!markup) {
      layer.openSelectionPopup()
      // The browser handles the release after this, and would clear the selection.
      setTimeout(() => setTextLayerSelection(layer.host.window, layer.selection))
      return
    }
    const { color } = layer.tool // Another tool may have been chosen by the time the pages are read.
    this.#isMarking = true
    if (layer.selectionReading) layer.selectionReading.then(() => this.#mark(markup, color))
    else this.#mark(markup, color)
  }

  #mark(markup: TextMarkup, color?: string) {
    const { layer } = this
    const { ranges, head } = this.#selected as Selected
    const annotation = layer.markSelection(markup, color, this.#rangesTo(head))
    if (layer.selection === ranges) layer.selectText([])
    if (annotation) layer.host.options.onAddAnnotation(annotation, false)
  }
}

interface Selected {
  ranges: readonly SelectionRange[]
  head: PointPosition
  ends: Ends
}
