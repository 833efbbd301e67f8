import { getExistingAnnotationComments } from './author-rules'
import { closest, isEditable } from './editable'
import { getKeyCombination } from './key-combination'
import type { Reader, ReaderFocus } from './reader'

/** Focusing these elements keeps the selected annotations selected. */
const KEEPS_SELECTION =
  '.annotation, .annotation-popup, .selection-popup, .handle-click, .annotation-popover, .label-popup, .context-menu, .tags-popup, iframe'

/** Pressing these elements may move the focus; pressing anything else leaves it where it is. */
const TAKES_FOCUS =
  'input, textarea, [role="tab"], [contenteditable="true"], .handle-click, .annotation, .thumbnails-view, .outline-view, .error-bar, .reference-row, .preview-popup'
const PARTS_OF_CARDS = '.annotation :is(.more, .page, .tags)'

/** The time until a selected row of the list has been drawn. */
const DRAWING_MS = 100

/**
 * Moves the focus through a reader: Tab goes from group to group (elements with `data-tabstop`), arrow keys move within
 * a group. A group can name another element in `data-proxy` that gets the focus in its place.
 */
export class FocusManager implements ReaderFocus {
  readonly #reader: Reader
  readonly #root: HTMLElement
  readonly #end = new AbortController()
  #lastActive: Element | null = null

  constructor({ reader }: { reader: Reader }) {
    this.#reader = reader
    this.#root = reader.options.root
    const { signal } = this.#end
    this.#root.addEventListener('focusin', (event) => this.#onFocus(event), { signal })
    this.#root.addEventListener('mousedown', (event) => this.#onMouseDown(event), { signal })
    this.#root.addEventListener('keydown', (event) => this.#onKeyDown(event), { signal, capture: true })
    this.#root.addEventListener('copy', (event) => this.#onCopy(event), { signal, capture: true })
    window.addEventListener('blur', () => this.#rememberFocus(), { signal }) // The focus may have moved into the frame.
  }

  destroy() {
    this.#end.abort()
  }

  /**
   * Returns the focus to where it was before a menu or a popup. That change of focus would reduce a selection of
   * several annotations to one, so the selection is set again.
   */
  restoreFocus() {
    const { selectedAnnotationIDs } = this.#reader.state
    ;(this.#lastActive as HTMLElement | null)?.focus()
    if (selectedAnnotationIDs.length > 1) this.#reader.update({ selectedAnnotationIDs })
  }

  closeFindPopupIfEmpty() {
    const { primaryViewFindState } = this.#reader.state
    if (primaryViewFindState.popupOpen && !primaryViewFindState.query)
      this.#reader.update({ primaryViewFindState: { ...primaryViewFindState, popupOpen: false } })
  }

  /** Returns false at the last group, where the browser itself moves the focus out of the reader. */
  tabToGroup(backwards = false): boolean {
    if (this.#root.querySelector('.context-menu')) return true
    const groups = this.#groups
    if (backwards) groups.reverse()
    const active = document.activeElement
    const current = groups.findIndex((group) => group === active || group.contains(active))
    const next = groups[current + 1]
    if (!next) return false
    if (next.classList.contains('annotations') && this.#focusSelectedCard()) return true
    ;(next.hasAttribute('tabindex') ? next : (itemsOf(next)[0] ?? next)).focus()
    return true
  }

  get #groups(): HTMLElement[] {
    const groups = this.#root.querySelectorAll<HTMLElement>('[data-tabstop]')
    return Array.from(groups, (group) => {
      const { proxy } = group.dataset
      return (proxy && document.querySelector<HTMLElement>(proxy)) || group // The pages are outside the root element.
    }).filter((group) => !group.closest('.viewWrapper.hidden, [hidden]'))
  }

  /** Moves the focus back to the last selected card in the list of annotations. */
  #focusSelectedCard(): boolean {
    const { lastSelectedAnnotationID: id, manager, state } = this.#reader
    if (!id || !manager.get(id) || state.annotations.length < 2) return false
    this.#reader.setSelectedAnnotations([id])
    setTimeout(() => {
      this.#root.querySelector<HTMLElement>(`[data-sidebar-annotation-id="${CSS.escape(id)}"]`)?.focus()
    }, DRAWING_MS)
    return true
  }

  #tabToItem(group: HTMLElement, backwards: boolean) {
    const items = itemsOf(group)
    if (backwards) items.reverse()
    const current = items.indexOf(document.activeElement as HTMLElement)
    const next = items[current + 1]
    next?.focus()
    if (next?.matches('input')) setTimeout(() => (next as HTMLInputElement).setSelectionRange?.(-1, -1))
  }

  #rememberFocus() {
    const { activeElement } = document
    if (activeElement && this.#root.contains(activeElement) && !activeElement.closest('.context-menu'))
      this.#lastActive = activeElement
  }

  #onFocus({ target }: FocusEvent) {
    this.#rememberFocus()
    const { selectedAnnotationIDs } = this.#reader.state
    if (selectedAnnotationIDs.length && !closest(target, KEEPS_SELECTION))
      this.#reader.setSelectedAnnotations([])
    if (!closest(target, '.find-popup')) this.closeFindPopupIfEmpty()
  }

  /**
   * Only "mousedown" moves the focus. The other events must not be prevented, because popups use them to notice a
   * press.
   */
  #onMouseDown(event: MouseEvent) {
    const mayTakeFocus = closest(event.target, TAKES_FOCUS) && !closest(event.target, PARTS_OF_CARDS)
    if (!mayTakeFocus) event.preventDefault()
  }

  #onKeyDown(event: KeyboardEvent) {
    const key = getKeyCombination(event)
    if (key === 'Tab' || key === 'Shift-Tab') {
      if (this.tabToGroup(key === 'Shift-Tab')) event.preventDefault()
      return
    }
    if (key.startsWith('Shift-Arrow') && this.#belongsToView(event.target)) {
      event.preventDefault()
      event.stopPropagation()
      this.#reader.view.focus()
      return
    }
    if (!key.startsWith('Arrow') || isEditable(event.target)) return
    if (closest(event.target, '.outline-view, [type="range"], [role="slider"], .preview-popup')) return
    const group = closest(event.target, '[data-tabstop]')
    if (!group || group === event.target) return
    event.preventDefault()
    this.#tabToItem(group, key === 'ArrowLeft' || key === 'ArrowUp')
  }

  /**
   * Returns whether Shift with the arrow keys and copying apply to the annotation on the page, although the focus is in
   * its comment. This is so while the comment is empty, because selecting an annotation on its page focuses its
   * comment.
   */
  #belongsToView(target: EventTarget | null) {
    const { manager, state, annotationSelectionTriggeredFromView } = this.#reader
    const [id = '', ...others] = state.selectedAnnotationIDs
    const annotation = others.length ? undefined : manager.get(id)
    const hasComment = annotation && getExistingAnnotationComments(annotation).length > 0
    return (
      annotationSelectionTriggeredFromView && !hasComment && isEditable(target) && closest(target, '.comment')
    )
  }

  #onCopy(event: ClipboardEvent) {
    const { annotations, selectedAnnotationIDs } = this.#reader.state
    const annotation = annotations.find(({ id }) => id === selectedAnnotationIDs[0])
    if (!annotation || !event.clipboardData || closest(event.target, '.error-bar, .text')) return
    if (closest(event.target, '.comment') && !this.#belongsToView(event.target)) return
    event.preventDefault()
    this.#reader.setDataTransferAnnotations(event.clipboardData, annotation)
  }
}

const itemsOf = (group: HTMLElement) =>
  Array.from(
    group.querySelectorAll<HTMLElement>(
      ':is([tabindex="-1"], .document-tools button):not(:disabled, [data-tabstop])',
    ),
  )
