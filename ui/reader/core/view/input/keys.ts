/*
 * Turns key presses into actions on the layer: turning pages, extending a text selection, editing
 * or creating annotations, and moving the focus ring. `#press` offers each key to one handler
 * after another, and the first that returns true ends the search. Such a key is kept from the
 * browser and from other listeners, while a key that no handler takes goes to the reader's
 * `onKeyDown`. What a key does therefore depends on the order of the handlers and on what is
 * selected, focused or open on the layer.
 */
import type { AnnotationType, NewAnnotation, Rect, TextMarkup } from '../../../../../base/pdf/types'
import { MIN_IMAGE_ANNOTATION_SIZE } from '../../../constants'
import { getCodeCombination, getKeyCombination } from '../../key-combination'
import { newNote, newTextBox } from '../gestures/place'
import type { Layer } from '../layer'
import { type Direction, getModifiedSelectionRanges } from '../selection'
import { type PointPosition, pointPosition } from '../shapes'
import { focusNext } from './focus-ring'
import { editByKeys } from './key-edits'
import type { PointerInput } from './pointer'
import { setTextLayerSelection } from './text-layer-selection'

const arrows: Record<string, Direction> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
}

const DRAWING_MS = 100 // until the field of a new text box has been created

/** Handles the keys pressed on the pages. Keys without a meaning here are passed on to the reader. */
export class KeyInput {
  readonly #end = new AbortController()

  constructor(
    private readonly layer: Layer,
    private readonly pointer: PointerInput,
  ) {
    const window: Window = layer.host.window
    const { signal } = this.#end
    // Capturing lets this listener see a key before the elements of the page do, so
    // `stopPropagation` can keep it from them.
    window.addEventListener('keydown', (event) => this.#press(event), { signal, capture: true })
    window.addEventListener('keyup', (event) => layer.host.options.onKeyUp(event), { signal })
  }

  dispose() {
    this.#end.abort()
  }

  #press(event: KeyboardEvent) {
    const { layer } = this
    if (layer.isTyping) {
      // A text box keeps the plain keys; shortcuts work there as everywhere.
      if (event.ctrlKey || event.metaKey) layer.host.options.onKeyDown(event)
      return
    }
    const key = getKeyCombination(event)
    // Puts the selected text into the browser's own selection as soon as Alt is down, where other
    // programs can find it.
    if (event.altKey && layer.hasSelectedText) setTextLayerSelection(layer.host.window, layer.selection)
    // The order matters for the arrows: with Shift they extend selected text before they resize an
    // annotation, and plain ones move a selected annotation before they move the focus ring.
    const isDone =
      this.#turnPage(key) ||
      this.#extendSelection(key) ||
      this.#editAnnotation(key) ||
      this.#create(getCodeCombination(event)) ||
      (key === 'Escape' && this.#escape(event)) ||
      this.#moveFocus(key) ||
      this.#openMenu(key) ||
      this.#open(key, event)
    if (!isDone) return layer.host.options.onKeyDown(event)
    event.preventDefault()
    event.stopPropagation()
  }

  #turnPage(key: string): boolean {
    const { host } = this.layer
    if (key === 'Alt-ArrowUp') host.navigateToPreviousPage()
    else if (key === 'Alt-ArrowDown') host.navigateToNextPage()
    else return false
    return true
  }

  #extendSelection(key: string): boolean {
    const { layer } = this
    // 'Shift-ArrowLeft' becomes 'ArrowLeft' and then 'left'. Any other key gives no direction and
    // is left to the next handler.
    const direction = key.startsWith('Shift-') ? arrows[key.slice('Shift-'.length)] : undefined
    if (!direction || !layer.selection.length) return false
    layer.setSelection(getModifiedSelectionRanges(layer.selectedPages, layer.selection, direction))
    return true
  }

  #editAnnotation(key: string): boolean {
    // Only a single annotation is edited by keys. With several selected, the key goes on to the
    // other handlers.
    const [annotation, ...others] = this.layer.selectedAnnotations
    if (!annotation || others.length || !this.layer.canEdit(annotation)) return false
    return editByKeys(this.layer, annotation, key)
  }

  // New annotations

  #create(code: string): boolean {
    const creator = Object.values(this.#creators).find((one) => one?.keys === code)
    const { layer } = this
    const [selected, ...others] = layer.selectedAnnotations
    // A single selected annotation that can be edited blocks the creation of new ones.
    if (!creator || layer.isReadOnly || (selected && !others.length && layer.canEdit(selected))) return false
    // The creators of notes, text boxes and images return nothing, which counts as done. Only
    // marking without selected text gives false, and the key is then offered to the next handlers.
    return creator.create() !== false
  }

  /**
   * `keys` names positions of keys, which are the same on every keyboard layout. Null for kinds that only a pointer can
   * create. `create` returns false if there is no text to mark.
   */
  readonly #creators: Record<AnnotationType, { keys: string; create(): unknown } | null> = {
    highlight: { keys: 'Ctrl-Alt-KeyH', create: () => this.#markText('highlight') },
    underline: { keys: 'Ctrl-Alt-KeyU', create: () => this.#markText('underline') },
    note: { keys: 'Ctrl-Alt-KeyN', create: () => this.#addNote() },
    text: { keys: 'Ctrl-Alt-KeyT', create: () => this.#addTextBox() },
    image: { keys: 'Ctrl-Alt-KeyI', create: () => this.#add(this.#newArea(), true) },
    ink: null,
  }

  #markText(type: TextMarkup): boolean {
    const { layer } = this
    const annotation = layer.markSelection(type, layer.host.options.tools[type].color)
    if (!annotation) return false
    this.#add(annotation, true)
    // Comes last, because the annotation is made from this selection.
    layer.setSelection([])
    return true
  }

  #addNote() {
    const { layer } = this
    const note = this.#add(newNote(layer, this.#center), false)
    if (!note) return
    layer.select([note.id])
    layer.openAnnotationPopup()
    const { pageIndex } = note.position
    // Lets Escape return the ring to the note once it is deselected. The empty rect does not
    // disturb `focusNext`, which finds the ring by object and page and takes the rect from its own
    // list.
    layer.lastFocused = { type: 'annotation', object: note, rect: [0, 0, 0, 0], pageIndex }
    layer.focused = layer.lastFocused
  }

  #addTextBox() {
    const { layer } = this
    const box = this.#add(newTextBox(layer, this.#center), true)
    if (!box) return
    setTimeout(() => {
      const field = layer.textFieldOf(box.id)
      // If the field is still missing after the delay, the box stays selected and typing does not
      // start.
      if (field) layer.startTyping(field)
    }, DRAWING_MS)
  }

  #newArea(): NewAnnotation {
    const { pageIndex, rects } = this.#center
    const [[x, y]] = rects
    // The area reaches this far to every side of the centre, so it is four times the minimum size
    // in width and height.
    const reach = 2 * MIN_IMAGE_ANNOTATION_SIZE
    const area: Rect = [x - reach, y - reach, x + reach, y + reach]
    return this.layer.newAnnotation('image', { pageIndex, rects: [area] })
  }

  #add(annotation: NewAnnotation, select: boolean) {
    const { host } = this.layer
    const added = host.options.onAddAnnotation(annotation, select)
    // Nothing may have been added, in which case the pages stay where they are and the callers
    // stop too.
    if (added) host.navigateToPosition(added.position)
    return added
  }

  /** The centre of the current page. */
  get #center(): PointPosition {
    // The viewer counts pages from 1, positions count them from 0.
    const pageIndex = this.layer.host.application.pdfViewer.currentPageNumber - 1
    const [left, bottom, right, top] = this.layer.viewportOf(pageIndex).viewBox
    return pointPosition(pageIndex, [(left + right) / 2, (bottom + top) / 2])
  }

  // Escape

  #escape(event: KeyboardEvent): boolean {
    const { layer } = this
    // Each press undoes one thing, beginning with the most immediate: a gesture or selected text,
    // then selected annotations, then the popup of a link, then the ring. With nothing left to
    // undo, the key goes on.
    if (layer.gesture || layer.selection.length) {
      this.pointer.cancel()
      layer.setSelection([])
    } else if (layer.selectedIds.length) {
      layer.select([], event)
      // Gives the ring back to where it was before the selection, so that the arrows can go on
      // from there.
      layer.focused = layer.lastFocused
    } else if (layer.overlayPopup) {
      layer.host.options.onSetOverlayPopup(null)
    } else if (layer.focused) {
      layer.focused = undefined
    } else {
      return false
    }
    layer.render()
    return true
  }

  // The focus ring on annotations and links

  #moveFocus(key: string): boolean {
    const { layer } = this
    if (key === 'Shift-Tab') {
      // With a ring, the first Shift-Tab only removes it, and the next one leaves the pages
      // backwards.
      if (!layer.focused) layer.host.options.onTabOut(true)
      layer.focused = undefined
      layer.render()
      return true
    }
    if (key === 'Tab') {
      // Tab only places the first ring. With a ring or a selection, or with nothing in sight to
      // focus, it leaves the pages; moving between objects is left to the arrows.
      const isFree = !layer.focused && !layer.hasSelectedText && !layer.selectedIds.length
      if (!isFree || !focusNext(layer)) layer.host.options.onTabOut(false)
      return true
    }
    const direction = arrows[key]
    if (!direction || !layer.focused || layer.selectedIds.length) return false
    focusNext(layer, direction)
    return true
  }

  #openMenu(key: string): boolean {
    const { layer } = this
    // With several annotations selected, the menu opens at the lower left corner of the first one
    // that can be edited.
    const annotation = layer.selectedAnnotations.find((one) => layer.canEdit(one))
    const rect = annotation && layer.places.clientRectOf(annotation.position)
    if (!rect || (key !== 'ContextMenu' && key !== 'Shift-F10')) return false
    const [left, , , bottom] = rect
    layer.openAnnotationMenu([left, bottom])
    return true
  }

  #open(key: string, event: KeyboardEvent): boolean {
    const { layer } = this
    const { focused } = layer
    if (key !== 'Enter' && key !== 'Space') return false
    const [annotation, ...others] = layer.selectedAnnotations
    // A selection takes precedence over the ring, and then only Enter on a single annotation does
    // something.
    if (annotation) return key === 'Enter' && !others.length && this.#openSelected()
    if (!focused) return false
    if (focused.type === 'annotation') {
      layer.select([focused.object.id], event)
      layer.openAnnotationPopup()
    } else if (focused.object.type === 'external-link' || layer.overlayPopup) {
      this.pointer.hover.follow(focused.object) // Its popup has already shown the target.
    } else {
      // Opens the popup directly, without the delay that `hover.set` applies for the pointer.
      // Pressing the key again while the popup is open follows the link.
      this.pointer.hover.open(focused.object)
    }
    return true
  }

  #openSelected(): boolean {
    const { layer } = this
    const [annotation] = layer.selectedAnnotations
    const field = annotation && layer.canEdit(annotation) && layer.textFieldOf(annotation.id)
    if (field) layer.startTyping(field)
    else if (layer.annotationPopup) return false
    else layer.openAnnotationPopup()
    return true
  }
}
