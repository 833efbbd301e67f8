/*
 * Turns key presses into actions of a reader, whether they come from the window or are handed over
 * from the pages through `handleViewKeyDown`. A press first refreshes the modifier flags and is
 * then tried as a shortcut. Only if it was none do Escape, Enter, Delete, Backspace and the arrow
 * keys get their meaning, which depends on the focus, the selection and what is open. The window
 * listeners share one abort signal, so `destroy` removes them together.
 */
import { zoomOf } from '../../common/browser-keys'
import { getExistingAnnotationComments } from './author-rules'
import { closest, isEditable, moveFocusLater } from './editable'
import { getKeyCombination, isMac } from './key-combination'
import type { Reader, ReaderKeyboard } from './reader'

/**
 * Keyboard and pointer events both have these fields, so either kind can refresh the flags.
 */
type Keys = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

/**
 * These lists are completed once, when the module loads, so the platform must be known by then.
 */
const back = ['Alt-ArrowLeft']
const forward = ['Alt-ArrowRight']
if (isMac()) {
  // Replaces the Alt entry, so Alt with an arrow key does not navigate on macOS. On Linux the
  // entry stays and another is added.
  back.splice(0, 1, 'Cmd-[', 'Cmd-ArrowLeft')
  forward.splice(0, 1, 'Cmd-]', 'Cmd-ArrowRight')
} else if (globalThis.SIVU?.isLinux) {
  back.push('Ctrl-[')
  forward.push('Ctrl-]')
}

/**
 * Handles the shortcuts of a reader wherever the focus is. If several readers are open, only the visible one reacts.
 */
export class KeyboardManager implements ReaderKeyboard {
  /**
   * The flags describe the last key or pointer event that was noticed, from the window or from the
   * pages.
   */
  shift = false
  mod = false
  pointerDown = false

  readonly #reader: Reader
  readonly #end = new AbortController()

  constructor({ reader }: { reader: Reader }) {
    this.#reader = reader
    // In the capture phase the manager sees a key before the elements of the document do, so
    // stopping a handled shortcut keeps it from them.
    const options = { signal: this.#end.signal, capture: true }
    window.addEventListener(
      'keydown',
      // Key events from the pages are dispatched on the window itself and have been handled already.
      (event) => reader.isShown && event.target !== event.currentTarget && this.#onKeyDown(event, false),
      options,
    )
    window.addEventListener('keyup', (event) => this.#updateModifiers(event), options)
    window.addEventListener(
      'pointerdown',
      (event) => {
        // Button 0 is the main one; pressing the right button leaves the flag false.
        this.pointerDown = event.button === 0
        this.#updateModifiers(event)
      },
      options,
    )
    window.addEventListener(
      'pointerup',
      (event) => {
        this.pointerDown = false
        this.#updateModifiers(event)
      },
      options,
    )
  }

  destroy() {
    this.#end.abort()
  }

  /**
   * The reader comes first, and a key that it handled goes no further. Otherwise keys with Ctrl or
   * Cmd are repeated on the window. `dispatchEvent` returns false if a listener there cancelled
   * the copy, and the original event is then cancelled too.
   */
  handleViewKeyDown(event: KeyboardEvent) {
    this.#onKeyDown(event, true)
    if (event.defaultPrevented || !(event.ctrlKey || event.metaKey)) return
    // Key events in a frame do not reach the window, whose own shortcuts (for example for tabs) need them.
    if (!window.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
  }

  handleViewKeyUp(event: KeyboardEvent) {
    this.#updateModifiers(event)
  }

  #updateModifiers({ shiftKey, ctrlKey, metaKey }: Keys) {
    this.shift = shiftKey
    // Outside macOS the meta key does not count, whereas Ctrl counts everywhere.
    this.mod = ctrlKey || (isMac() && metaKey)
  }

  #onKeyDown(event: KeyboardEvent, isFromView: boolean) {
    // This comes before the early return, so that repeated and already cancelled events still
    // refresh the flags.
    this.#updateModifiers(event)
    if (event.repeat || event.defaultPrevented) return
    if (this.#runShortcut(event, isFromView)) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    // Shortcuts above work from the whole window, the keys below only inside the reader. Targets
    // in the pages belong to another document, which the root does not contain, hence the separate
    // flag.
    if (!isFromView && !this.#isInReader(event.target)) return
    // The comparisons need the bare key: "Shift-Delete" or "Ctrl-ArrowLeft" matches none of them.
    const key = getKeyCombination(event)
    if (key === 'Escape') this.#escape(event)
    if (key === 'Enter') this.#editComment(event)
    if (key === 'Delete' || key === 'Backspace') this.#delete(event)
    if (key.startsWith('Arrow')) this.#leaveEmptyComment(event)
  }

  /** Other parts of the window have their own meaning for keys such as Delete. */
  #isInReader(target: EventTarget | null) {
    return target === document.body || this.#reader.options.root.contains(target as Node)
  }

  /** Returns whether the keys were a shortcut of the reader. */
  #runShortcut(event: KeyboardEvent, isFromView: boolean): boolean {
    const reader = this.#reader
    const isTyping = isEditable(event.target)
    // Cmd on macOS means the same as Ctrl elsewhere.
    const key = getKeyCombination(event).replace(/^Cmd-/, 'Ctrl-')
    // Navigation needs the unchanged name, because its macOS entries begin with "Cmd-". For the
    // other shortcuts Cmd-f has already become "Ctrl-f".
    const plain = getKeyCombination(event)
    const zoom = zoomOf(event)
    // While the user types, these combinations are left to the field, where some of them move the
    // caret.
    const command = !isTyping && (back.includes(plain) ? 'back' : forward.includes(plain) && 'forward')
    if (command === 'back') reader.view.navigateBack()
    else if (command === 'forward') reader.view.navigateForward()
    else if (key === 'Ctrl-a' && !isTyping) return this.#selectAll(event, isFromView)
    else if (key === 'Ctrl-f') reader.toggleFindPopup({ open: true })
    else if (key === 'Ctrl-Shift-g') reader.view.findPrevious()
    else if (key === 'Ctrl-g') reader.view.findNext()
    else if (key === 'Ctrl-Alt-g') this.#focusPageField()
    else if (zoom === 'in') reader.view.zoomIn()
    else if (zoom === 'out') reader.view.zoomOut()
    else if (zoom === 'reset') reader.zoomReset()
    else return false
    return true
  }

  /**
   * Returns true inside the reader even if nothing gets selected, which keeps the browser from
   * marking the text of the whole window. Annotations hidden by the filter are left out.
   */
  #selectAll(event: KeyboardEvent, isFromView: boolean): boolean {
    if (!isFromView && !this.#isInReader(event.target)) return false
    const { annotations, annotationsViewOpen } = this.#reader.state
    const isInList = isFromView || closest(event.target, '.annotations-view')
    const shown = annotations.filter(({ _hidden }) => !_hidden).map(({ id }) => id)
    if (annotationsViewOpen && isInList) this.#reader.update({ selectedAnnotationIDs: shown })
    return true
  }

  #focusPageField() {
    const field = this.#reader.options.root.querySelector<HTMLInputElement>('#pageNumber')
    field?.focus()
    // With the old number selected, typing replaces it.
    field?.select()
  }

  /**
   * Undoes one step: leaves a comment, or closes what covers the pages, or clears the selection, or returns to the
   * pointer tool.
   */
  #escape(event: KeyboardEvent) {
    const reader = this.#reader
    const { contextMenu, tagsPopup, primaryViewOverlayPopup, selectedAnnotationIDs } = reader.state
    const card = closest(event.target, '.annotation .content') && closest(event.target, '.annotation')
    // If the annotation was selected in the list, Escape only goes from the text to its card and
    // the selection stays. If it was selected on its page, the steps below apply.
    if (card && !reader.annotationSelectionTriggeredFromView) {
      moveFocusLater(() => card.focus())
      return
    }
    if (contextMenu || tagsPopup) {
      event.preventDefault() // Menus close when they lose the focus.
    } else if (primaryViewOverlayPopup) {
      event.preventDefault()
      reader.update({ primaryViewOverlayPopup: null })
    } else if (selectedAnnotationIDs.length) {
      event.preventDefault()
      reader.setSelectedAnnotations([])
    } else if (reader.toolType !== 'pointer') {
      event.preventDefault()
      reader.setTool({ type: 'pointer' })
    }
    // For an open menu this change of focus is what closes it; the branch above only cancels the
    // key.
    moveFocusLater(() => reader.focusView())
  }

  #editComment({ target }: KeyboardEvent) {
    // Enter counts only on the card itself, not on a field or button inside it.
    if (!(target as Element).classList?.contains('annotation')) return
    const field = (target as Element).querySelector<HTMLTextAreaElement>('.comment .content')
    // If the field got the focus during the event, this same Enter would write a line break into
    // it.
    setTimeout(() => {
      field?.focus()
      field?.setSelectionRange?.(field.value.length, field.value.length)
    })
  }

  /** Arrow keys in an empty comment move the focus to the pages. */
  #leaveEmptyComment({ target }: KeyboardEvent) {
    const field = closest(target, '.comment .content') as HTMLTextAreaElement | null
    // An editable element that is no form field has no `value`, so its text is read. An empty
    // `value` is kept by `??` and counts as empty.
    const isEmpty = field && !(field.value ?? field.textContent)
    if (isEmpty && this.#reader.annotationSelectionTriggeredFromView)
      moveFocusLater(() => this.#reader.view.focus())
  }

  async #delete(event: KeyboardEvent) {
    const reader = this.#reader
    const { annotations, selectedAnnotationIDs: ids } = reader.state
    const selected = annotations.filter(({ id }) => ids.includes(id))
    // One read-only annotation in the selection prevents the whole deletion.
    if (!selected.length || selected.some(({ readOnly }) => readOnly)) return
    if (isEditable(event.target) && !this.#isEmptyComment(event.target)) return
    if (closest(event.target, '.handle-click, .label-popup')) return
    // This must happen before the `await`; afterwards the browser has already carried out the
    // default action.
    event.preventDefault()
    const isFromView = reader.annotationSelectionTriggeredFromView
    const first = annotations.findIndex(({ id }) => id === selected[0]?.id)
    const last = annotations.findIndex(({ id }) => id === selected.at(-1)?.id)
    // Found before the deletion, while the positions still hold. With a, b, c, d in the list and b
    // and c selected, `first` is 1 and a gets the focus; with only a selected, index -1 gives
    // nothing and b follows.
    const neighbour = annotations[first - 1] ?? annotations[last + 1]
    await reader.deleteAnnotations(ids)
    if (reader.manager.get(ids[0] as string)) return // The user answered the question with no.
    moveFocusLater(() => {
      if (isFromView || !neighbour) return reader.focusView()
      const selector = `[data-sidebar-annotation-id="${CSS.escape(neighbour.id)}"]`
      reader.options.root.querySelector<HTMLElement>(selector)?.focus()
    })
  }

  /**
   * Selecting an annotation on its page focuses its empty comment. Delete then means the annotation, not the comment.
   */
  #isEmptyComment(target: EventTarget | null): boolean {
    const field = closest(target, '.comment .content') as HTMLTextAreaElement | null
    const { manager, enableAnnotationDeletionFromComment, state } = this.#reader
    const [id = '', ...others] = state.selectedAnnotationIDs
    const annotation = manager.get(id)
    // With several annotations selected, an empty comment does not tell which one is meant, so the
    // key stays with the field.
    if (!field || field.value || !annotation || others.length) return false
    return enableAnnotationDeletionFromComment && !getExistingAnnotationComments(annotation).length
  }
}
