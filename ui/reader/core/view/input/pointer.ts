import type { PageOverlay, ViewerPageView } from '../../../../../base/pdf/types'
import { customEvents, eventBus } from '../../../../common/events'
import { annotationsAt, type Gesture, gestureAt, isFromMouse, overlayAt } from '../gestures'
import type { Layer } from '../layer'
import type { ClientPoint } from '../places'
import type { PointPosition } from '../shapes'
import { AutoScroll } from './auto-scroll'
import { Hover } from './hover'
import { NativeDrag } from './native-drag'

const HOVER_INTERVAL_MS = 50
/** How long an annotation is pressed before its popup opens. Most drags begin earlier, and would close it again. */
const HELD_MS = 100

/** Handles the pointer on the pages: presses until their release, and what is under the pointer otherwise. */
export class PointerInput {
  readonly hover: Hover
  readonly #autoScroll: AutoScroll
  readonly #drag: NativeDrag
  readonly #end = new AbortController()
  /** Pens and fingers also send mouse events, which must not count as a second press. */
  #isPressed = false
  #pressedAt?: PointPosition
  #pressedOverlay?: PageOverlay
  /** The press itself has selected an annotation, so its release must not select the next one. */
  #hasSelected = false
  /** Opens the popup of the pressed annotation while the button is held. A release opens it earlier. */
  #popupTimer?: ReturnType<typeof setTimeout>
  #lastMove?: ClientPoint
  #hoverTimer?: ReturnType<typeof setTimeout>

  constructor(private readonly layer: Layer) {
    const { host } = layer
    this.hover = new Hover(layer)
    this.#autoScroll = new AutoScroll(host.scrollContainer)
    this.#drag = new NativeDrag(layer, {
      onMove: (event) => this.#move(event, true),
      onEnd: (event) => this.#release(event),
    })
    const { signal } = this.#end
    const on = <Name extends keyof WindowEventMap>(
      name: Name,
      listener: (event: WindowEventMap[Name]) => void,
      options?: AddEventListenerOptions,
    ) => (host.window as Window).addEventListener(name, listener, { signal, ...options })
    on('pointerdown', (event) => isFromMouse(event) || this.#press(event), { capture: true })
    on('mousedown', (event) => this.#press(event), { capture: true }) // Only mouse events count double clicks.
    on('pointermove', (event) => this.#onPointerMove(event), { passive: true })
    on('pointerup', (event) => this.#release(event))
    on('pointercancel', (event) => event.pointerType === 'touch' && this.cancel()) // The browser scrolls instead.
    on('touchmove', (event) => this.#onTouchMove(event), { passive: false })
    on('touchend', (event) => this.#onTouchEnd(event), { passive: false })
    on('input', (event) => this.#onInput(event))
    // The selection also grows while the pages scroll under a resting pointer.
    host.scrollContainer.addEventListener(
      'scroll',
      () => this.layer.gesture?.selectsText && this.#lastMove && this.#move(this.#lastMove, false),
      { signal, passive: true },
    )
    this.updateTouch()
  }

  dispose() {
    this.#end.abort()
    clearTimeout(this.#hoverTimer)
    this.#cancelPopup()
    this.hover.dispose()
    this.#autoScroll.dispose()
    this.#drag.dispose()
  }

  /** Makes the text draggable. Otherwise the browser would select text by itself, and drag nothing. */
  async attachPage(view: ViewerPageView) {
    await view.textLayerPromise
    const textLayer = view.div.querySelector<HTMLElement>('.textLayer')
    if (!textLayer) return
    textLayer.draggable = true
    // Draggable text cannot be selected by default, but `setTextLayerSelection` selects it for other programs.
    textLayer.style.userSelect = 'text'
  }

  /** With the pointer tool a finger scrolls, with every other tool it draws. */
  updateTouch() {
    const { host, tool } = this.layer
    host.scrollContainer.style.touchAction = tool.type === 'pointer' ? 'auto' : 'none'
  }

  /** Ends the current gesture without committing it. */
  cancel() {
    this.layer.gesture = null
    this.#pressedAt = undefined
    this.#isPressed = false
    this.#cancelPopup()
    this.#autoScroll.disable()
    this.layer.render()
  }

  #press(event: MouseEvent) {
    const { layer } = this
    if (isTextField(event.target)) return
    if (this.#isPressed) {
      if (this.layer.gesture && !this.layer.gesture.dragData) this.#preventNativeDrag(event)
      return
    }
    this.#isPressed = true
    layer.stopFlashing()
    layer.lastFocused = undefined
    const { scrollContainer } = layer.host
    if (!scrollContainer.contains(event.target as Node)) return
    // Focusing the pages closes the popups over them, so it has to happen before this press opens one.
    if (!scrollContainer.ownerDocument.hasFocus()) scrollContainer.focus({ preventScroll: true })
    const isTranslation = (event.target as Element).classList.contains('sivu-pdf_text')
    if (!isTranslation) eventBus.emit(customEvents.cancelSelected, true)
    layer.deselectTranslateWord()
    layer.focused = undefined

    const at = layer.places.under(event)
    if (event.button === 2) {
      this.#isPressed = false
      if (at) this.#openMenu(event, at)
      return
    }
    if (!at) {
      layer.setSelection([])
      if (layer.selectedIds.length) layer.select([], event)
      layer.render()
      return
    }
    this.#begin(event, at)
  }

  /**
   * Opens the menu of the annotation under the pointer and of all that are selected with it, or else that of the page.
   */
  #openMenu(event: MouseEvent, at: PointPosition) {
    const { layer } = this
    const annotation = annotationsAt(layer, at).find((one) => layer.canEdit(one))
    if (!annotation) {
      layer.host.options.onOpenViewContextMenu({
        ...layer.places.inWindow([event.clientX, event.clientY]),
        overlay: overlayAt(layer, at),
        pageIndex: at.pageIndex,
      })
      return
    }
    if (!layer.selectedIds.includes(annotation.id)) layer.select([annotation.id], event)
    layer.openAnnotationMenu([event.clientX, event.clientY])
  }

  #begin(event: MouseEvent, at: PointPosition) {
    const { layer } = this
    const { gesture, select } = gestureAt(layer, at, event)
    this.#pressedAt = at
    this.#pressedOverlay = overlayAt(layer, at)
    this.#hasSelected = Boolean(select?.length)
    if (select && (select.length || layer.selectedIds.length)) layer.select(select, event)
    if (this.#hasSelected) this.#popupTimer = setTimeout(() => this.#openPopup(), HELD_MS)
    if (!gesture.dragData?.isSelection) {
      if (!gesture.selectsText) layer.selectText([])
      layer.reportSelectionPopup(null)
    }
    layer.gesture = gesture
    if (!gesture.dragData) this.#preventNativeDrag(event)
    gesture.press?.(at, event)
    this.#autoScroll.enable()
    layer.render()
  }

  #openPopup() {
    this.#cancelPopup()
    this.layer.openAnnotationPopup()
  }

  #cancelPopup() {
    clearTimeout(this.#popupTimer)
    this.#popupTimer = undefined
  }

  /**
   * Prevents the browser's drag and drop from the start. If it is refused only when it begins, the browser delays the
   * first moves by a fifth of a second.
   */
  #preventNativeDrag(event: MouseEvent) {
    if (event.type !== 'mousedown') return
    event.preventDefault()
    this.layer.host.scrollContainer.focus({ preventScroll: true })
  }

  #onPointerMove(event: PointerEvent) {
    if (!this.#pressedAt) return this.#scheduleHover(event)
    if (!this.layer.gesture?.takesEveryPoint) return this.#move(event, false)
    const events = event.getCoalescedEvents()
    for (const part of events.length ? events : [event]) this.#move(part, false)
  }

  #move(event: ClientPoint, isNativeDrag: boolean) {
    const { layer } = this
    const { gesture, places } = layer
    if (!this.#pressedAt || !gesture) return
    this.#lastMove = { clientX: event.clientX, clientY: event.clientY }
    this.hover.stop()
    layer.closeOverlayPopup()
    const onPressedPage = places.relativeTo(this.#pressedAt.pageIndex, event)
    const under = places.under(event)
    const nearest = under ?? places.nearest(event) ?? onPressedPage
    gesture.move?.({ under, onPressedPage, nearest }, isNativeDrag)
    if (gesture.isTriggered) {
      this.#cancelPopup()
      layer.closePopups()
    }
    this.#setCursor(gesture.cursor, under)
    if (gesture.preview) layer.render()
  }

  #release(event: MouseEvent) {
    const { layer } = this
    const { gesture } = layer
    this.#isPressed = false
    this.#autoScroll.disable()
    if (!gesture && isTextField(event.target)) return
    const at = layer.places.under(event)
    if (this.#pressedAt && gesture) {
      this.#pressedAt = undefined
      layer.gesture = null // The committed change is painted without the preview.
      if (this.#popupTimer) this.#openPopup()
      if (gesture.isTriggered) gesture.commit?.()
      else if (at) this.#click(event, at, gesture)
      // A click on selected text selects no annotation below it.
      if (gesture.dragData?.isSelection && !gesture.isTriggered && layer.selectedIds.length)
        layer.select([], event)
    }
    this.#pressedAt = undefined
    if (layer.selection.length && !layer.hasSelectedText) layer.selectText([])
    layer.render()
    layer.host.reportStats()
    if (isFromMouse(event)) this.#scheduleHover(event)
  }

  #click(event: MouseEvent, at: PointPosition, { takesEveryPoint }: Gesture) {
    const overlay = overlayAt(this.layer, at)
    if (overlay && overlay === this.#pressedOverlay && event.button === 0) this.hover.follow(overlay)
    const isEraser = this.layer.tool.type === 'eraser'
    if (!this.#hasSelected && !isEraser && !takesEveryPoint) this.#selectNext(event, at)
  }

  /**
   * Selects the next annotation at this position, so that repeated clicks reach all of them. The second click on a text
   * box focuses its field.
   */
  #selectNext(event: MouseEvent, at: PointPosition) {
    const { layer } = this
    const stack = annotationsAt(layer, at)
    const lastId = layer.selectedIds.at(-1)
    const index = stack.findIndex(({ id }) => id === lastId)
    const current = stack[index]
    const field = current && layer.canEdit(current) ? layer.textFieldOf(current.id) : null
    if (field && !field.classList.contains('focusable')) {
      event.preventDefault()
      event.stopPropagation()
      layer.startTyping(field)
      return
    }
    const next = stack[index + 1] ?? stack[0]
    if (!next) return
    layer.select([next.id], event)
    layer.openAnnotationPopup()
  }

  // Without a press

  /** Handles hovering at once, and then at most once per `HOVER_INTERVAL_MS`. */
  #scheduleHover(event: MouseEvent) {
    this.#lastMove = event
    if (this.#hoverTimer) return
    this.#hoverAt(event)
    this.#hoverTimer = setTimeout(() => {
      this.#hoverTimer = undefined
      if (this.#lastMove !== event && !this.#pressedAt) this.#scheduleHover(this.#lastMove as MouseEvent)
    }, HOVER_INTERVAL_MS)
  }

  #hoverAt(event: MouseEvent) {
    const { layer } = this
    const at = layer.places.under(event)
    if (!at) {
      this.hover.set(undefined)
      return this.#setCursor('default')
    }
    const overlay = overlayAt(layer, at)
    this.hover.set(overlay)
    const isLink = overlay && overlay.type !== 'reference'
    this.#setCursor(isLink ? 'pointer' : gestureAt(layer, at, event).gesture.cursor, at)
  }

  /**
   * Sets the cursor only on the page under the pointer. From the container of all pages, thousands of elements would
   * inherit it.
   */
  #setCursor(cursor: string, under?: PointPosition) {
    const { pageViews, scrollContainer } = this.layer.host
    const { style } = (under && pageViews.get(under.pageIndex)?.div) ?? scrollContainer
    style.cursor = cursor // Setting the same cursor again costs nothing.
  }

  // Fingers and text boxes

  #onTouchMove(event: TouchEvent) {
    if (this.layer.tool.type !== 'pointer' || this.layer.gesture?.selectsText) event.preventDefault()
  }

  #onTouchEnd(event: TouchEvent) {
    event.preventDefault() // This suppresses the mouse events that would follow.
    this.#isPressed = false
  }

  #onInput({ target }: Event) {
    if (!isTextField(target)) return
    const { id = '' } = target.dataset
    target.dataset.text = target.value
    this.layer.host.options.onUpdateAnnotations([{ id, text: target.value }])
  }
}

const isTextField = (target: EventTarget | null): target is HTMLTextAreaElement =>
  Boolean((target as Partial<Element> | null)?.classList?.contains('textAnnotation'))
