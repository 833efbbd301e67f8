import { getExistingAnnotationComments } from './author-rules'
import { closest, isEditable } from './editable'
import { getKeyCombination } from './key-combination'
import type { Reader, ReaderFocus } from './reader'

/** The focus may go there without ending the selection of annotations. */
const KEEPS_SELECTION =
  '.annotation, .annotation-popup, .selection-popup, .handle-click, .annotation-popover, .label-popup, .context-menu, .tags-popup, iframe'

/** Presses there may take the focus along; pressing anything else leaves it where it is. */
const TAKES_FOCUS =
  'input, textarea, [role="tab"], [contenteditable="true"], .handle-click, .annotation, .thumbnails-view, .outline-view, .error-bar, .reference-row, .preview-popup'
const PARTS_OF_CARDS = '.annotation :is(.more, .page, .tags)'

/** Until a row that has been chosen is drawn. */
const DRAWING_MS = 100

/**
 * Moves the focus through a reader: Tab from group to group (elements with `data-tabstop`), arrows within one. A group
 * may name with `data-proxy` the element that stands in for it.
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
    this.#root.addEventListener('mousedown', (event) => this.#onPress(event), { signal })
    this.#root.addEventListener('keydown', (event) => this.#onKey(event), { signal, capture: true })
    this.#root.addEventListener('copy', (event) => this.#onCopy(event), { signal, capture: true })
    window.addEventListener('blur', () => this.#remember(), { signal }) // the frame has taken the focus
  }

  destroy() {
    this.#end.abort()
  }

  /** After a menu or a popup. The change of focus would end a selection of several. */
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

  /** False at the last group: from there on the browser knows the way out of the reader. */
  tabToGroup(backwards = false): boolean {
    if (this.#root.querySelector('.context-menu')) return true
    const groups = this.#groups
    if (backwards) groups.reverse()
    const active = document.activeElement
    const current = groups.findIndex((group) => group === active || group.contains(active))
    const next = groups[current + 1]
    if (!next) return false
    if (next.classList.contains('annotations') && this.#returnToCard()) return true
    ;(next.hasAttribute('tabindex') ? next : (itemsOf(next)[0] ?? next)).focus()
    return true
  }

  get #groups(): HTMLElement[] {
    const groups = this.#root.querySelectorAll<HTMLElement>('[data-tabstop]')
    return Array.from(groups, (group) => {
      const { proxy } = group.dataset
      return (proxy && document.querySelector<HTMLElement>(proxy)) || group // pages lie beside the screens
    }).filter((group) => !group.closest('.viewWrapper.hidden, [hidden]'))
  }

  /** To where one was in the list of annotations. */
  #returnToCard(): boolean {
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

  #remember() {
    const { activeElement } = document
    if (activeElement && this.#root.contains(activeElement) && !activeElement.closest('.context-menu'))
      this.#lastActive = activeElement
  }

  #onFocus({ target }: FocusEvent) {
    this.#remember()
    const { selectedAnnotationIDs } = this.#reader.state
    if (selectedAnnotationIDs.length && !closest(target, KEEPS_SELECTION))
      this.#reader.setSelectedAnnotations([])
    if (!closest(target, '.find-popup')) this.closeFindPopupIfEmpty()
  }

  /** Of a mouse's events only this one moves the focus; without the others no popup would notice the press. */
  #onPress(event: MouseEvent) {
    const mayTakeFocus = closest(event.target, TAKES_FOCUS) && !closest(event.target, PARTS_OF_CARDS)
    if (!mayTakeFocus) event.preventDefault()
  }

  #onKey(event: KeyboardEvent) {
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

  /** From the comment of a mark that was just chosen on its page, Shift and the arrows change the mark. */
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
