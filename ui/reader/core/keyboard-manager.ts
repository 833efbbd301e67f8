import { zoomOf } from '../../common/browser-keys'
import { getExistingAnnotationComments } from './author-rules'
import { closest, isEditable, moveFocusLater } from './editable'
import { getKeyCombination, isMac } from './key-combination'
import type { Reader, ReaderKeyboard } from './reader'

type Keys = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

const back = ['Alt-ArrowLeft']
const forward = ['Alt-ArrowRight']
if (isMac()) {
  back.splice(0, 1, 'Cmd-[', 'Cmd-ArrowLeft')
  forward.splice(0, 1, 'Cmd-]', 'Cmd-ArrowRight')
} else if (globalThis.SIVU?.isLinux) {
  back.push('Ctrl-[')
  forward.push('Ctrl-]')
}

/** The shortcuts of a reader, wherever the focus is. Of several open readers only the one on the screen hears them. */
export class KeyboardManager implements ReaderKeyboard {
  shift = false
  mod = false
  pointerDown = false

  readonly #reader: Reader
  readonly #end = new AbortController()

  constructor({ reader }: { reader: Reader }) {
    this.#reader = reader
    const options = { signal: this.#end.signal, capture: true }
    window.addEventListener(
      'keydown',
      // Those of the pages come to the window itself, and have been here already.
      (event) => reader.isShown && event.target !== event.currentTarget && this.#press(event, false),
      options,
    )
    window.addEventListener('keyup', (event) => this.#note(event), options)
    window.addEventListener(
      'pointerdown',
      (event) => {
        this.pointerDown = event.button === 0
        this.#note(event)
      },
      options,
    )
    window.addEventListener(
      'pointerup',
      (event) => {
        this.pointerDown = false
        this.#note(event)
      },
      options,
    )
  }

  destroy() {
    this.#end.abort()
  }

  handleViewKeyDown(event: KeyboardEvent) {
    this.#press(event, true)
    if (event.defaultPrevented || !(event.ctrlKey || event.metaKey)) return
    // The shortcuts of the whole window, for its tabs, do not hear what is pressed in a frame.
    if (!window.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
  }

  handleViewKeyUp(event: KeyboardEvent) {
    this.#note(event)
  }

  #note({ shiftKey, ctrlKey, metaKey }: Keys) {
    this.shift = shiftKey
    this.mod = ctrlKey || (isMac() && metaKey)
  }

  #press(event: KeyboardEvent, isFromView: boolean) {
    this.#note(event)
    if (event.repeat || event.defaultPrevented) return
    if (this.#runShortcut(event, isFromView)) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    if (!isFromView && !this.#isOurs(event.target)) return
    const key = getKeyCombination(event)
    if (key === 'Escape') this.#escape(event)
    if (key === 'Enter') this.#editComment(event)
    if (key === 'Delete' || key === 'Backspace') this.#delete(event)
    if (key.startsWith('Arrow')) this.#leaveEmptyComment(event)
  }

  /** The pages around the reader have their own use for such keys. */
  #isOurs(target: EventTarget | null) {
    return target === document.body || this.#reader.options.root.contains(target as Node)
  }

  /** True when the key was meant for us. */
  #runShortcut(event: KeyboardEvent, isFromView: boolean): boolean {
    const reader = this.#reader
    const isTyping = isEditable(event.target)
    // The same on macOS and elsewhere.
    const key = getKeyCombination(event).replace(/^Cmd-/, 'Ctrl-')
    const plain = getKeyCombination(event)
    const zoom = zoomOf(event)
    const command = !isTyping && (back.includes(plain) ? 'back' : forward.includes(plain) && 'forward')
    if (command === 'back') reader.view.navigateBack()
    else if (command === 'forward') reader.view.navigateForward()
    else if (key === 'Ctrl-a' && !isTyping) return this.#selectAll(event, isFromView)
    else if (key === 'Ctrl-f') reader.toggleFindPopup({ open: true })
    else if (key === 'Ctrl-Shift-g') reader.view.findPrevious()
    else if (key === 'Ctrl-g') reader.view.findNext()
    else if (key === 'Ctrl-Alt-g') this.#askForPage()
    else if (zoom === 'in') reader.view.zoomIn()
    else if (zoom === 'out') reader.view.zoomOut()
    else if (zoom === 'reset') reader.zoomReset()
    else return false
    return true
  }

  #selectAll(event: KeyboardEvent, isFromView: boolean): boolean {
    if (!isFromView && !this.#isOurs(event.target)) return false
    const { annotations, annotationsViewOpen } = this.#reader.state
    const isInList = isFromView || closest(event.target, '.annotations-view')
    const shown = annotations.filter(({ _hidden }) => !_hidden).map(({ id }) => id)
    if (annotationsViewOpen && isInList) this.#reader.update({ selectedAnnotationIDs: shown })
    return true
  }

  #askForPage() {
    const field = this.#reader.options.root.querySelector<HTMLInputElement>('#pageNumber')
    field?.focus()
    field?.select()
  }

  /** One step back: out of a comment, out of what lies over the pages, out of a selection, back to the pointer. */
  #escape(event: KeyboardEvent) {
    const reader = this.#reader
    const { contextMenu, tagsPopup, primaryViewOverlayPopup, selectedAnnotationIDs } = reader.state
    const card = closest(event.target, '.annotation .content') && closest(event.target, '.annotation')
    if (card && !reader.annotationSelectionTriggeredFromView) {
      moveFocusLater(() => card.focus())
      return
    }
    if (contextMenu || tagsPopup) {
      event.preventDefault() // they close with the focus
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
    moveFocusLater(() => reader.focusView())
  }

  #editComment({ target }: KeyboardEvent) {
    if (!(target as Element).classList?.contains('annotation')) return
    const field = (target as Element).querySelector<HTMLTextAreaElement>('.comment .content')
    setTimeout(() => {
      field?.focus()
      field?.setSelectionRange?.(field.value.length, field.value.length)
    })
  }

  /** From a comment that nobody has begun, arrows go on in the pages. */
  #leaveEmptyComment({ target }: KeyboardEvent) {
    const field = closest(target, '.comment .content') as HTMLTextAreaElement | null
    const isEmpty = field && !(field.value ?? field.textContent)
    if (isEmpty && this.#reader.annotationSelectionTriggeredFromView)
      moveFocusLater(() => this.#reader.view.focus())
  }

  async #delete(event: KeyboardEvent) {
    const reader = this.#reader
    const { annotations, selectedAnnotationIDs: ids } = reader.state
    const selected = annotations.filter(({ id }) => ids.includes(id))
    if (!selected.length || selected.some(({ readOnly }) => readOnly)) return
    if (isEditable(event.target) && !this.#isUnbegunComment(event.target)) return
    if (closest(event.target, '.handle-click, .label-popup')) return
    event.preventDefault()
    const isFromView = reader.annotationSelectionTriggeredFromView
    const first = annotations.findIndex(({ id }) => id === selected[0]?.id)
    const last = annotations.findIndex(({ id }) => id === selected.at(-1)?.id)
    const neighbour = annotations[first - 1] ?? annotations[last + 1]
    await reader.deleteAnnotations(ids)
    if (reader.manager.get(ids[0] as string)) return // the user has thought better of it
    moveFocusLater(() => {
      if (isFromView || !neighbour) return reader.focusView()
      const selector = `[data-sidebar-annotation-id="${CSS.escape(neighbour.id)}"]`
      reader.options.root.querySelector<HTMLElement>(selector)?.focus()
    })
  }

  /** Choosing a mark puts the caret into its comment; whoever presses Delete then means the mark. */
  #isUnbegunComment(target: EventTarget | null): boolean {
    const field = closest(target, '.comment .content') as HTMLTextAreaElement | null
    const { manager, enableAnnotationDeletionFromComment, state } = this.#reader
    const [id = '', ...others] = state.selectedAnnotationIDs
    const annotation = manager.get(id)
    if (!field || field.value || !annotation || others.length) return false
    return enableAnnotationDeletionFromComment && !getExistingAnnotationComments(annotation).length
  }
}
