// The annotations of one open book: their list, the selection and the open popup.
import { makeAutoObservable, observableRef } from 'mobx'
import type { AnnotationChange, TextMarkup } from '../../../../base/pdf/types'
import { generateObjectKey } from '../../../common/ids'
import {
  ANNOTATION_COLORS,
  type AnnotationStore,
  type ColorPair,
  confirmDeletion,
  hasComments,
  SELECTION_TRANSLATE_COLOR,
  saveDrafts,
  storedToolColor,
} from '../../../reader'
import { isReplaced } from '../translating/chapter-translation'
import type { BookView, DrawnChapter } from '../view/book-view'
import { type BookAnnotation, createAnnotation, type Passage, toBookAnnotation } from './book-annotation'
import { attachFramePointerHandlers, type TextSelection, type WindowPoint } from './frame-selection'
import { type Mark, MarkOverlay } from './mark-overlay'

/**
 * A selection carries its passage, since nothing is stored for it yet. A mark carries only its id,
 * so that readers look up the current record.
 */
export type Popup = { at: WindowPoint } & (
  | ({ kind: 'selection' } & TextSelection)
  | { kind: 'mark'; id: string }
)

/**
 * Takes the second value of the stored pair or, if none is stored, of the default pair at the
 * index.
 */
const startColor = (tool: TextMarkup, index: number) =>
  (storedToolColor(tool) ?? (ANNOTATION_COLORS[index] as ColorPair))[1]

/**
 * Stands between the store, the view and the popups. Changes go to the store, whose listener is
 * updateList; that replaces the list and draws the marks again. The methods here do not edit the
 * list themselves.
 */
export class BookAnnotations {
  /** In the order in which they were added. */
  list: BookAnnotation[] = []
  selectedIds: string[] = []
  popup: Popup | undefined = undefined
  /** While a tool is set, selected text is marked at once. */
  tool: TextMarkup | undefined = undefined
  toolColors: Record<TextMarkup, string> = {
    highlight: startColor('highlight', 0),
    underline: startColor('underline', 1),
  }

  readonly #fileId: string
  readonly #store: AnnotationStore
  readonly #view: BookView
  /**
   * Weak keys let an overlay go together with its chapter, so nothing has to be removed when the
   * view drops one.
   */
  readonly #overlays = new WeakMap<DrawnChapter, MarkOverlay>()
  readonly #stopListening: () => void
  /** A quoted passage that is not an annotation. It is marked until the user does something else. */
  #quote: (Mark & Passage) | undefined

  constructor(fileId: string, store: AnnotationStore, view: BookView) {
    this.#fileId = fileId
    this.#store = store
    this.#view = view
    // For these fields only a new value is noticed, not a change inside it. Arrays must therefore
    // be replaced; a push would leave the sidebar as it was.
    const references = { list: observableRef, selectedIds: observableRef, popup: observableRef }
    // Methods are passed on as bare callbacks, here to the store and the view and elsewhere to
    // components, so they must be bound.
    makeAutoObservable(this, references, { autoBind: true })
    this.updateList()
    this.#stopListening = store.listen(this.updateList)
    view.events.on('drawn', (drawn) => this.#attach(drawn))
    view.events.on('moved', this.clearSelection)
    // The popup's point and the overlays' stored layout belong to the old arrangement of the text.
    // Both are dropped before the marks are drawn again.
    view.events.on('layout', () => {
      this.closePopup()
      for (const drawn of view.drawnChapters) this.#overlays.get(drawn)?.clearLayout()
      this.#draw()
    })
  }

  /** True if the stored list could not be read. It must not be overwritten then. */
  get isReadOnly(): boolean {
    return this.#store.failure !== undefined
  }

  find(id: string | undefined): BookAnnotation | undefined {
    return this.list.find((annotation) => annotation.id === id)
  }

  /** Adds an annotation. If the same text is marked already, changes the existing annotation. */
  mark(passage: Passage, type: TextMarkup, color: string) {
    // Only an identical range counts as the same text; an overlapping one gets its own annotation.
    // The existing record keeps its tags and comments and changes only type, colour and
    // modification date.
    const same = this.list.find(({ cfiRange }) => cfiRange === passage.cfiRange)
    if (same) this.update([{ id: same.id, type, color }])
    else {
      const fields = { ...passage, id: generateObjectKey(), type, color, fileId: this.#fileId }
      this.#store.apply([createAnnotation(fields)])
    }
    this.clearSelection()
  }

  update(changes: AnnotationChange[]) {
    const dateModified = new Date().toISOString()
    // The two named fields are taken out so that they don't reach the record. A change whose id is
    // not in the list is skipped, and the others share one modification date.
    const records = changes.flatMap(({ position, onlyTextOrComment, ...change }) => {
      const record = this.find(change.id)
      return record ? [{ ...record, ...change, dateModified }] : []
    })
    this.#store.apply(records)
  }

  /**
   * Asks only if at least one of the annotations has comments. A refusal leaves the store and the
   * selection as they are.
   */
  async delete(ids: string[]) {
    saveDrafts(this.#fileId)
    const haveComments = this.list.some(
      (annotation) => ids.includes(annotation.id) && hasComments(annotation),
    )
    if (haveComments && !(await confirmDeletion(ids.length, haveComments))) return
    this.#store.remove(ids)
    this.clearSelection()
  }

  removeTag(tag: string) {
    this.#store.removeTag(tag)
  }

  select(ids: string[]) {
    this.selectedIds = ids
    this.#draw()
  }

  /**
   * The quote replaces an earlier one and stays out of the list and the store. Its fixed id lets
   * #draw treat it as selected.
   */
  showQuote(passage: Passage) {
    this.#quote = { ...passage, id: 'quote', type: 'translate', color: SELECTION_TRANSLATE_COLOR }
    this.#draw()
  }

  toggleTool(tool: TextMarkup) {
    this.tool = this.tool === tool ? undefined : tool
  }

  /**
   * This also switches the current tool off. A caller that wants to mark with the new colour calls
   * toggleTool afterwards.
   */
  setToolColor(tool: TextMarkup, color: string) {
    this.toolColors[tool] = color
    this.tool = undefined
  }

  closePopup() {
    this.popup = undefined
  }

  /**
   * Each chapter has a document of its own and so a selection of its own, which has to be removed
   * there.
   */
  clearSelection() {
    for (const { content } of this.#view.drawnChapters) content.getSelection()?.removeAllRanges()
    this.deselect()
  }

  /**
   * Unlike clearSelection, this leaves the selected text in the frames alone, so a press can call
   * it. Without a selection or quote it returns early and spares a redraw.
   */
  deselect() {
    this.closePopup()
    if (!this.selectedIds.length && !this.#quote) return
    // The quote has to go before select, which draws the marks at once.
    this.#quote = undefined
    this.select([])
  }

  openPopup(popup: Popup) {
    this.popup = popup
  }

  updateList() {
    // toReversed makes a copy, so the store's own order stays. Records of other kinds become empty
    // arrays, which flatMap drops.
    this.list = this.#store.list.toReversed().flatMap(toBookAnnotation)
    this.#draw()
  }

  dispose() {
    this.#stopListening()
  }

  /**
   * Gives a newly drawn chapter its overlay and its pointer handlers. The overlay must be
   * registered here, because #draw passes over a chapter that has none.
   */
  #attach(drawn: DrawnChapter) {
    const overlay = new MarkOverlay(drawn)
    this.#overlays.set(drawn, overlay)
    attachFramePointerHandlers(drawn, {
      onPress: this.deselect,
      onSelect: (selection, at) => {
        const { tool } = this
        // A tool marks only original text. A selection in a translation opens the popup even while
        // a tool is set.
        if (tool && selection.isOriginal) this.mark(selection.passage, tool, this.toolColors[tool])
        else this.openPopup({ kind: 'selection', ...selection, at })
      },
      onClick: (event, at) => {
        // The mark under the pointer may be the quote, which is not in the list. The lookup then
        // gives undefined, and the click does nothing.
        const id = this.find(overlay.markAt(event)?.id)?.id
        if (!id) return
        this.select([id])
        this.openPopup({ kind: 'mark', id, at })
      },
    })
  }

  #draw() {
    const marks = this.#quote ? [...this.list, this.#quote] : this.list
    // With exactly one annotation selected, that one is emphasised. With none or several it is the
    // quote, if there is one.
    const selectedId = this.selectedIds.length === 1 ? this.selectedIds[0] : this.#quote?.id
    for (const drawn of this.#view.drawnChapters) {
      // A chapter whose text is replaced gets an empty list and is not skipped, so its overlay is
      // still told to draw no marks.
      const own = isReplaced(drawn.content)
        ? []
        : marks.filter(({ chapter }) => chapter === drawn.chapter.href)
      this.#overlays.get(drawn)?.draw(own, selectedId)
    }
  }
}
