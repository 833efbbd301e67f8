import type { SelectionRange, TextMarkup } from '../../../../../base/pdf/types'
import { getHighlightWithTextCursor, getUnderlineWithTextCursor } from '../input/cursors'
import { setTextLayerSelection } from '../input/text-layer-selection'
import type { Layer } from '../layer'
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

/** By letters, by words after a double press, by lines after a triple one. A marking tool marks what it has selected. */
export class SelectText implements Gesture {
  readonly selectsText = true
  #pressed?: PointPosition
  /** The selection that was there before and grows. */
  #extended: readonly SelectionRange[] = []
  #unit: 'letters' | 'words' | 'lines' = 'letters'

  constructor(
    private readonly layer: Layer,
    private readonly markup?: TextMarkup,
  ) {}

  get cursor() {
    const { color } = this.layer.tool
    return this.markup ? cursors[this.markup](color) : 'text'
  }

  get isTriggered() {
    return this.layer.hasSelectedText
  }

  press(at: PointPosition, { detail, shiftKey }: MouseEvent) {
    const { selection } = this.layer
    this.#pressed = at
    if (detail > 1) this.#unit = detail === 2 ? 'words' : 'lines'
    if (this.#unit === 'letters' && shiftKey) this.#extended = selection
    this.layer.selectText(this.#rangesTo(at))
  }

  move({ nearest }: PressedPointer) {
    this.layer.selectText(this.#rangesTo(nearest))
  }

  #rangesTo(at: PointPosition): SelectionRange[] {
    const { pages } = this.layer.host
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
      // The browser still has to deal with the release, and would select nothing.
      setTimeout(() => setTextLayerSelection(layer.host.window, layer.selection))
      return
    }
    const annotation = layer.markSelection(markup, layer.tool.color)
    layer.selectText([])
    if (annotation) layer.host.options.onAddAnnotation(annotation, false)
  }
}
