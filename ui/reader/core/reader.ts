// The controller of one open PDF. It connects the annotations (`manager.ts`), the view of the pages (`view/`) and the
// screens (`../page/`), which do not know each other: they report to the Reader, which updates the others.
import { runInAction } from 'mobx'
import { getPositionBoundingRect } from '../../../base/pdf/geometry'
import type {
  AnnotationChange,
  AnnotationRecord,
  NewAnnotation,
  ReaderTool,
  TextMarkup,
  ToolType,
  TransientAnnotation,
  ViewerApplication,
  ViewerWindow,
} from '../../../base/pdf/types'
import { hasUsablePosition } from '../../../base/pdf/usable-position'
import { hasOpenDropdown } from '../../common/dropdowns'
import { customEvents, eventBus } from '../../common/events'
import { readerKinds } from '../reader-kinds'
import type { AnnotationStore, ShownFile } from './annotation-store'
import { getTextInAreas } from './area-text'
import { hasComments } from './author-rules'
import { fillTransfer } from './data-transfer'
import { isEditable, moveFocusLater } from './editable'
import { createState, createTools, type InitialOptions } from './initial-state'
import { AnnotationManager, type MeasureText } from './manager'
import { nextSelection } from './next-selection'
import type {
  ContextMenuModel,
  ReaderState,
  ReaderUIHandle,
  SelectionMode,
  TagsPopupParams,
} from './reader-state'
import { isBilingual, ShownPlace } from './shown-place'
import type {
  PDFView,
  PDFViewCallbacks,
  PDFViewOptions,
  SelectingEvent,
  ViewLocation,
  ViewMenuParams,
  ViewState,
} from './view'

export type * from './reader-state'

/** Handles the keys pressed in the window, and those that the view passes on. */
export interface ReaderKeyboard {
  readonly shift: boolean
  /** Ctrl, or Cmd on macOS. */
  readonly mod: boolean
  readonly pointerDown: boolean
  handleViewKeyDown(event: KeyboardEvent): void
  handleViewKeyUp(event: KeyboardEvent): void
  destroy(): void
}

/** Moves the focus between the parts of the reader. */
export interface ReaderFocus {
  restoreFocus(): void
  tabToGroup(backwards: boolean): void
  closeFindPopupIfEmpty(): void
  destroy(): void
}

/** The Reader's reactions to the events of one view. */
export interface ViewReports {
  callbacks: PDFViewCallbacks
  /** Must be called before the view is disposed, since its last reports are debounced. */
  stop(): void
}

/** Creates the parts of a Reader. Tests replace them. */
export interface ReaderParts {
  createViewReports(reader: Reader): ViewReports
  createView(options: PDFViewOptions): PDFView
  createKeyboard(reader: Reader): ReaderKeyboard
  createFocus(reader: Reader): ReaderFocus
  measureText: MeasureText
  /** Resolves to the text in a picture, which may be empty. */
  recognizeText(image: string): Promise<string>
}

export interface ReaderOptions extends InitialOptions, Partial<ReaderCallbacks> {
  parts: ReaderParts
  /**
   * The element of this tab that contains the reader's screens. Elements are looked up only inside it, because other
   * tabs contain the same ones.
   */
  root: HTMLElement
  /** The element into which the view puts its frame. */
  container: HTMLElement
  /** The address of the viewer page. */
  realPath: string
  store: AnnotationStore
  readData: PDFViewOptions['readData']
  location?: ViewLocation
}

/** What the Reader reports to the page that contains it, and asks of it. */
interface ReaderCallbacks {
  onStateChange(state: ReaderState): void
  /** The place and the layout in the original, whichever file is shown. */
  onChangeViewState(state: ViewState): void
  onOpenLink(url: string): void
  onCopyText(text: Promise<string>): void
  onToggleSidebar(open: boolean): void
  onChangeSidebarWidth(width: number): void
  onToggleAnnotationsView(open: boolean): void
  onOcr(params: ViewMenuParams): void
  onRotatePages(pageIndexes: number[], degrees: number): void
  /** Called before annotations are deleted. Saves the comments that are being typed, so that the user is asked for them too. */
  onSaveDrafts(): void
  /** Called before several annotations or any comments are deleted. Resolves to whether the user agrees. */
  onConfirm(count: number, haveComments: boolean): Promise<boolean>
  /** Called when a change is not allowed. Nothing has been changed. */
  onRefusal(error: unknown): void
  getApplication(application: ViewerApplication): void
  getIframeWindow(window: ViewerWindow): void
  onFirstPage(): void
}

const DRAWING_MS = 100 // The time until an opened element is drawn and can get the focus.
const SELECTION_DRAWING_MS = 50

export class Reader {
  readonly tools = createTools()
  readonly state: ReaderState
  readonly manager: AnnotationManager
  readonly keyboard: ReaderKeyboard
  readonly focus: ReaderFocus
  view: PDFView
  /** The mounted screens, if any. */
  ui: ReaderUIHandle | null = null

  /** True while the reader's tab is visible. Only then it reacts to the window's keys. */
  isShown = true
  lastSelectedAnnotationID: string | undefined
  /**
   * True if Delete in the empty comment of the selected annotation deletes the annotation, because it was just selected
   * on its page.
   */
  enableAnnotationDeletionFromComment = false
  annotationSelectionTriggeredFromView = false

  #readData: PDFViewOptions['readData']
  #password: string | undefined
  readonly #place = new ShownPlace()
  /** The previous view. It covers the new one until that has drawn its pages. */
  #retiredView: PDFView | undefined
  /** Running jobs that need the document of the current view. */
  #viewJobs = new Set<Promise<unknown>>()
  #recognising: Promise<void> = Promise.resolve()
  #stopReports = () => {}

  constructor(readonly options: ReaderOptions) {
    this.state = createState(options, this.tools)
    this.#readData = options.readData
    this.manager = new AnnotationManager({
      store: options.store,
      curFile: options.curFile,
      measureText: options.parts.measureText,
      readOnly: this.state.readOnly,
      authorName: this.state.authorName,
      shown: null,
      onRender: (annotations) => this.update({ annotations }),
      onChangeFilter: (filter) => this.update({ filter }),
    })
    this.view = this.#createView(options.location)
    this.keyboard = options.parts.createKeyboard(this)
    this.focus = options.parts.createFocus(this)
  }

  destroy() {
    this.#stopReports()
    this.focus.destroy()
    this.keyboard.destroy()
    this.manager.dispose()
    this.dropRetiredView()
    this.view.destroy()
  }

  /** Merges the fields into the state and passes the changes on to the view. */
  update(change: Partial<ReaderState>) {
    const fields = Object.keys(change) as (keyof ReaderState)[]
    const changed = new Set(fields.filter((field) => change[field] !== this.state[field]))
    if (!changed.size) return
    runInAction(() => Object.assign(this.state, change))
    // The manager calls this before the first view exists. That view is created with the current state.
    for (const [field, pass] of viewUpdates) if (this.view && changed.has(field)) pass(this.view, this.state)
    this.options.onStateChange?.(this.state)
  }

  // The document

  get shownFile(): ShownFile {
    return this.#place.file
  }

  /**
   * Shows another file of the document: a translation, or the PDF itself. Opens it at the location or, without one, at
   * the current passage.
   */
  reload(readData: PDFViewOptions['readData'], shown: ShownFile = null, location?: ViewLocation) {
    this.#stopReports()
    this.#retireView()
    this.#readData = readData
    const { primaryViewState } = this.state
    const place = primaryViewState ?? {
      pageIndex: this.options.location?.pageIndex ?? 0,
      scale: 'page-width',
    }
    this.update({
      selectedAnnotationIDs: [],
      ...noPopups,
      ...this.#stateWithoutView(),
      outline: null,
      pageLabels: [],
      primaryViewState: this.#place.switchTo(shown, place),
    })
    this.manager.show(shown)
    this.#showNewView(location)
  }

  /** Called when the view has been scrolled or zoomed. */
  onPlaceChange(primaryViewState: ViewState) {
    this.update({ primaryViewState })
    this.options.onChangeViewState?.(this.#place.toOriginal(primaryViewState))
  }

  dropRetiredView() {
    this.#retiredView?.destroy()
    this.#retiredView = undefined
  }

  enterPassword(password: string) {
    this.#password = password
    this.reopen()
  }

  /** Opens the file again after it could not be shown. */
  reopen() {
    this.update(this.#stateWithoutView())
    this.#stopReports()
    this.view.destroy()
    this.#showNewView()
  }

  /**
   * Called when the reader's tab is shown or hidden. A reader that is shown again gets the focus, unless the user is
   * busy elsewhere.
   */
  setShown(isShown: boolean) {
    const comesBack = isShown && !this.isShown
    this.isShown = isShown
    this.view.setShown(isShown)
    if (comesBack && !isUserElsewhere()) this.#focusContent()
  }

  /**
   * Removes the frame and the worker of a hidden reader; they load again when it is shown. The state and the screens
   * stay, including typed text. Returns false while the view is needed.
   */
  suspend(): boolean {
    if (this.isShown || this.#viewJobs.size) return false
    this.#stopReports()
    this.dropRetiredView()
    this.view.destroy()
    this.update(this.#stateWithoutView())
    this.#showNewView(this.state.primaryViewState ? undefined : this.options.location)
    return true
  }

  /** Keeps the reader from being suspended until the job has ended. */
  keepLoadedFor<T>(job: Promise<T>): Promise<T> {
    const jobs = this.#viewJobs.add(job)
    return job.finally(() => jobs.delete(job))
  }

  exportAnnotatedPDF(authorName: string) {
    return this.keepLoadedFor(this.view.exportAnnotatedPDF(this.options.curFile.name, authorName))
  }

  ocr(params: ViewMenuParams) {
    this.options.onOcr?.(params)
  }

  rotatePages(pageIndexes: number[], degrees: number) {
    this.options.onRotatePages?.(pageIndexes, degrees)
  }

  // Annotations. Changes that are not allowed do nothing and are reported through `onRefusal`.

  addAnnotation(annotation: NewAnnotation | TransientAnnotation): AnnotationRecord | undefined {
    return this.#tryChange(() => this.manager.addAnnotation(annotation))
  }

  updateAnnotations(changes: AnnotationChange[]) {
    this.#tryChange(() => this.manager.updateAnnotations(changes))
    for (const { id, image } of changes) {
      const record = image && this.manager.get(id)
      if (record && readerKinds[record.type].picture === 'recognised') this.#readText(record, image)
    }
  }

  /** Asks the user first if comments would be lost, or several annotations by another way than the eraser. */
  async deleteAnnotations(ids: string[], { isErased = false } = {}) {
    this.options.onSaveDrafts?.()
    const haveComments = this.state.annotations.some(
      (record) => ids.includes(record.id) && this.manager.mayEdit(record) && hasComments(record),
    )
    const mustAsk = haveComments || (ids.length > 1 && !isErased)
    if (mustAsk && (await this.options.onConfirm?.(ids.length, haveComments)) === false) return
    if (!this.manager.deleteAnnotations(ids)) {
      if (ids.some((id) => this.manager.get(id)))
        this.options.onRefusal?.(new Error('The annotation may not be deleted'))
      return
    }
    const { selectedAnnotationIDs, primaryViewAnnotationPopup } = this.state
    const isShown = ids.includes(primaryViewAnnotationPopup?.annotation.id ?? '')
    this.update({
      selectedAnnotationIDs: without(selectedAnnotationIDs, ids),
      ...(isShown && { primaryViewAnnotationPopup: null }),
    })
  }

  convertAnnotations(ids: string[], type: TextMarkup) {
    const converted = this.#tryChange(() => this.manager.convertAnnotations(ids, type))
    if (converted?.length) this.#selectReplacements(ids, converted)
  }

  mergeAnnotations(ids: string[]): AnnotationRecord | undefined {
    const merged = this.#tryChange(() => this.manager.mergeAnnotations(ids))
    if (merged) this.#selectReplacements(ids, [merged])
    return merged
  }

  setSelectedAnnotations(ids: string[], fromView = false, event?: SelectingEvent) {
    this.#removeEmptyTextBoxes(ids)
    const { shift, mod, pointerDown } = this.keyboard
    const selection = nextSelection({
      ids,
      fromView,
      pointerDown,
      isFromFocus: !event,
      all: this.state.annotations.filter(({ _hidden }) => !_hidden).map(({ id }) => id),
      selected: this.state.selectedAnnotationIDs,
      shift: event ? event.shiftKey : shift,
      mod: event ? event.ctrlKey || (isMac && event.metaKey) : mod,
    })
    if (!selection) return

    const [id] = ids
    if (id) this.lastSelectedAnnotationID = id
    this.enableAnnotationDeletionFromComment = false
    this.annotationSelectionTriggeredFromView = fromView
    this.update({ selectedAnnotationIDs: selection })
    const annotation = ids.length === 1 && id ? this.manager.get(id) : undefined
    if (!annotation) return
    if (selection === ids && event?.button !== SECONDARY_BUTTON)
      this.#onSingleSelection(annotation, fromView, event)
    if (selection.length === 1) {
      setTimeout(() => this.ui?.sidebarScrollAnnotationIntoView(annotation.id), SELECTION_DRAWING_MS)
    }
  }

  /** Fills the data of a drag or a copy. If the annotation is selected, all selected ones are included. */
  setDataTransferAnnotations(
    transfer: DataTransfer,
    annotation: AnnotationRecord | NewAnnotation,
    plain = false,
  ) {
    const { annotations, selectedAnnotationIDs } = this.state
    const isSelected = 'id' in annotation && selectedAnnotationIDs.includes(annotation.id)
    const selected = annotations.filter(({ id }) => selectedAnnotationIDs.includes(id))
    fillTransfer(transfer, isSelected ? selected : [annotation], plain)
  }

  /** Marks the text that a translation or a note refers to, without adding an annotation. */
  selectTranslateWord(annotation: TransientAnnotation) {
    this.view.selectTranslateWord(annotation)
  }

  // Tools

  get toolType(): ToolType {
    return this.state.tool.type
  }

  /** Selects another tool, or changes the colour or size of the current one. Each tool keeps its own. */
  setTool(change: Partial<ReaderTool>) {
    const type = change.type ?? this.toolType
    const isDrawing = type !== 'pointer' && type !== 'hand'
    if (this.state.readOnly && isDrawing) return
    const tool = { ...this.tools[type], ...change }
    runInAction(() => {
      this.tools[type] = tool
    })
    this.update({ tool })
    if (isDrawing) this.setSelectedAnnotations([])
  }

  /** Selects the tool, or the pointer if the tool is already selected. */
  toggleTool(type: ToolType) {
    this.setTool({ type: this.toolType === type ? 'pointer' : type })
    this.setSelectedAnnotations([])
  }

  setReadOnly(readOnly: boolean) {
    this.manager.setReadOnly(readOnly)
    this.update({ readOnly, tool: this.tools.pointer })
  }

  /** Sets the author of annotations and comments that are added from now on. */
  setAuthorName(authorName: string) {
    this.manager.setAuthorName(authorName)
    this.update({ authorName })
  }

  // Screens

  setTextSelectionAnnotationMode(mode: SelectionMode) {
    const goesElsewhere = mode === 'translate' || mode === 'explain' || mode === 'chat' || mode === 'note'
    if (goesElsewhere) this.update({ primaryViewSelectionPopup: null })
  }

  toggleSidebar(open = !this.state.sidebarOpen) {
    this.update({ sidebarOpen: open })
    this.options.onToggleSidebar?.(open)
  }

  /**
   * With an annotation, the field for its new comment gets the focus, and its popup closes because the page moves below
   * it.
   */
  toggleAnnotationsView(open = !this.state.annotationsViewOpen, annotation?: AnnotationRecord) {
    this.update({ annotationsViewOpen: open, ...(annotation && { primaryViewAnnotationPopup: null }) })
    this.options.onToggleAnnotationsView?.(open)
    if (annotation) setTimeout(() => this.ui?.sidebarEditAnnotationText(annotation.id), DRAWING_MS)
  }

  toggleFindPopup({ open }: { open?: boolean } = {}) {
    const { pageIndex, isTranslate, ...state } = this.state.primaryViewFindState
    const isOfOnePage = pageIndex !== undefined
    const popupOpen = open ?? !state.popupOpen
    if (isOfOnePage) eventBus.emit(customEvents.cancelSelected, false)
    const query = isOfOnePage ? '' : state.query
    this.update({ primaryViewFindState: { ...state, query, popupOpen, active: false, result: null } })
    if (!popupOpen) return
    setTimeout(() => {
      const field = this.options.root.querySelector<HTMLInputElement>('.find-popup input')
      if (field === document.activeElement) return // The user may already be typing there.
      field?.select()
      field?.focus()
    }, DRAWING_MS)
  }

  openContextMenu(contextMenu: ContextMenuModel) {
    if (!contextMenu.itemGroups.length) return
    this.update({ contextMenu })
    takeFocusFromFrame()
  }

  closeContextMenu() {
    this.update({ contextMenu: null })
    moveFocusLater(() => this.focus.restoreFocus(), DRAWING_MS)
  }

  openTagsPopup(tagsPopup: TagsPopupParams) {
    this.update({ tagsPopup })
    takeFocusFromFrame()
  }

  closeTagsPopup() {
    this.update({ tagsPopup: null })
  }

  /** Moves the focus to the pages and closes the popups and menus over them. */
  focusView() {
    this.view.focus()
    this.update(noPopups)
  }

  // Places and zoom

  async navigate(location: ViewLocation) {
    const { view } = this
    await view.initializedPromise
    await view.navigate(location)
  }

  zoomReset() {
    this.view.zoomReset()
  }

  zoomAuto() {
    if (isBilingual(this.shownFile)) this.view.zoomReset()
    else this.view.zoomAuto()
  }

  #focusContent() {
    const password = this.state.passwordPopup && this.options.root.querySelector<HTMLElement>('form input')
    if (password) password.focus()
    else this.view.focus()
  }

  #stateWithoutView(): Partial<ReaderState> {
    return {
      application: null,
      passwordPopup: null,
      failure: null,
      failureCause: undefined,
      thumbnails: [],
      // A search that continued by itself would scroll away from the current passage.
      primaryViewFindState: { ...this.state.primaryViewFindState, active: false, result: null },
    }
  }

  #retireView() {
    if (this.#retiredView) return this.view.destroy() // The current view has not drawn anything yet.
    this.view.retire()
    this.#retiredView = this.view
  }

  #showNewView(location?: ViewLocation) {
    this.view = this.#createView(location)
    this.view.setShown(this.isShown)
  }

  #createView(location?: ViewLocation): PDFView {
    const { options, state, tools } = this
    const { container, realPath, curFile } = options
    const { callbacks, stop } = options.parts.createViewReports(this)
    this.#stopReports = stop
    this.#viewJobs = new Set() // Jobs of a closed document may never end.
    const view = options.parts.createView({
      container,
      realPath,
      curFile,
      tools,
      location,
      isShown: this.isShown,
      readData: this.#readData,
      password: this.#password,
      readOnly: state.readOnly,
      tool: state.tool,
      useDarkMode: state.useDarkModeForContent,
      isBilingual: isBilingual(this.shownFile),
      hasModeSwitch: Boolean(state.currentReadingMode),
      viewState: state.primaryViewState,
      pageLabels: state.pageLabels,
      annotations: shownOnPages(state),
      selectedAnnotationIDs: state.selectedAnnotationIDs,
      findState: state.primaryViewFindState,
      ...callbacks,
    })
    view.setSidebarView(state.sidebarView)
    view.initializedPromise.then(() => {
      const { popupOpen, query } = this.state.primaryViewFindState
      const isAboutToSearch = popupOpen && !query // The search field gets the focus a moment later.
      if (view === this.view && this.isShown && !isAboutToSearch && !isUserElsewhere()) this.focusView()
    })
    return view
  }

  #tryChange<T>(change: () => T): T | undefined {
    try {
      return change()
    } catch (error) {
      this.options.onRefusal?.(error)
      return undefined
    }
  }

  /**
   * Takes the text of an area from the page, and recognises it only if the page has none there. This happens after the
   * picture has been stored, because it takes long.
   */
  #readText({ id, position }: AnnotationRecord, image: string) {
    const { pdfDocument } = this.state.application ?? {}
    this.#recognising = this.#recognising
      .then(async () => {
        const page = await pdfDocument?.getPageData(position).catch(() => undefined) // The document may be closed.
        const area = getPositionBoundingRect(position)
        const ownText = page && area && getTextInAreas(page.chars, [area])
        const text = ownText || (await this.options.parts.recognizeText(image))
        if (text) this.manager.setRecognizedText(id, image, text)
      })
      .catch((error) => console.warn('The text of a picture could not be read:', error))
  }

  #removeEmptyTextBoxes(exceptIds: string[]) {
    const empty = shownOnPages(this.state).filter(
      (record) =>
        readerKinds[record.type].isTextBox &&
        !record.text &&
        !record.isExternal &&
        !hasComments(record) &&
        !exceptIds.includes(record.id),
    )
    if (empty.length) this.manager.deleteAnnotations(empty.map(({ id }) => id))
  }

  /**
   * Scrolls to an annotation that was selected in the list. For one that was selected on its page, decides whether
   * Delete in its comment deletes it.
   */
  #onSingleSelection(annotation: AnnotationRecord, fromView: boolean, event?: SelectingEvent) {
    if (!fromView) {
      this.navigate({ annotationID: annotation.id })
      return
    }
    const { isComment, isDeletedInComment } = readerKinds[annotation.type]
    const isByKey = event?.type.startsWith('key') && !isComment
    this.enableAnnotationDeletionFromComment = isDeletedInComment && !hasComments(annotation) && !isByKey
  }

  #selectReplacements(ids: string[], records: AnnotationRecord[]) {
    const selected = this.state.selectedAnnotationIDs
    if (!selected.some((id) => ids.includes(id))) return
    const known = selected.filter((id) => this.manager.get(id))
    this.update({ selectedAnnotationIDs: [...known, ...records.map(({ id }) => id)] })
  }
}

const SECONDARY_BUTTON = 2
const isMac = globalThis.SIVU?.isMac ?? false

/** Closes the popups and menus over the pages. */
const noPopups = {
  primaryViewAnnotationPopup: null,
  primaryViewSelectionPopup: null,
  primaryViewOverlayPopup: null,
  contextMenu: null,
  tagsPopup: null,
}

/** How the view gets the changes of each field, in this order. */
const viewUpdates: [keyof ReaderState, (view: PDFView, state: ReaderState) => void][] = [
  ['annotations', (view, state) => view.setAnnotations(shownOnPages(state))],
  ['selectedAnnotationIDs', (view, state) => view.setSelectedAnnotationIDs(state.selectedAnnotationIDs)],
  ['tool', (view, { tool }) => view.setTool(tool)],
  ['useDarkModeForContent', (view, state) => view.setUseDarkMode(state.useDarkModeForContent)],
  ['currentReadingMode', (view, state) => view.setHasModeSwitch(Boolean(state.currentReadingMode))],
  ['readOnly', (view, { readOnly }) => view.setReadOnly(readOnly)],
  ['pageLabels', (view, { pageLabels }) => view.setPageLabels(pageLabels)],
  ['primaryViewAnnotationPopup', (view, state) => view.setAnnotationPopup(state.primaryViewAnnotationPopup)],
  ['primaryViewSelectionPopup', (view, state) => view.setSelectionPopup(state.primaryViewSelectionPopup)],
  ['primaryViewOverlayPopup', (view, state) => view.setOverlayPopup(state.primaryViewOverlayPopup)],
  ['primaryViewFindState', (view, state) => view.setFindState(state.primaryViewFindState)],
  ['sidebarView', (view, { sidebarView }) => view.setSidebarView(sidebarView)],
]

const shownOnPages = ({ annotations }: ReaderState) =>
  annotations.filter((annotation) => !annotation._hidden && hasUsablePosition(annotation))

const without = (ids: string[], removed: string[]) =>
  ids.some((id) => removed.includes(id)) ? ids.filter((id) => !removed.includes(id)) : ids

/**
 * Returns whether a document that has loaded must leave the focus where it is: the user is typing, or has opened a
 * menu, a dialog or a panel. An element that was just opened does not have the focus yet, and may lose it again when
 * the focused control in it is removed, so open elements are checked as well.
 */
function isUserElsewhere(): boolean {
  const active = document.activeElement
  return (
    isEditable(active) ||
    hasOpenDropdown(document) ||
    Boolean(active?.closest('[aria-expanded="true"], [role="menu"], [role="dialog"]'))
  )
}

/**
 * Takes the focus from the frame of the pages, because the keys for a menu over them would otherwise go to the frame.
 */
function takeFocusFromFrame() {
  setTimeout(() => {
    window.focus()
    ;(document.activeElement as HTMLElement | null)?.blur()
  })
}
