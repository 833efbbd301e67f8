/*
 * Builds the two starting values of a reader: its table of tools and its state, both MobX
 * observables. The tools have to exist first, because the state takes its pointer tool from that
 * same table. With `deep: false` only the replacement of a field is noticed, so a change inside a
 * nested object or array must arrive as a new object.
 */
import { observable } from 'mobx'
import type { ReaderTools } from '../../../base/pdf/types'
import type { LibraryFileRecord } from '../../common/types'
import { ANNOTATION_COLORS, ANNOTATIONS_VIEW_WIDTH } from '../constants'
import type { ReaderState, ReadingMode } from './reader-state'
import type { ViewState } from './view'

/**
 * Used only when no width is given; a given 0 would be kept, because `??` replaces nothing but
 * null and undefined.
 */
const SIDEBAR_WIDTH = 230

/**
 * Gives undefined instead of failing when the palette has no entry at this index.
 */
const color = (index: number) => ANNOTATION_COLORS[index]?.[1]

/**
 * Each call makes a new table, so tools changed in one reader leave those of another alone. Ink
 * starts with the fourth colour, the other coloured tools with the first.
 */
export const createTools = (): ReaderTools =>
  observable<ReaderTools>(
    {
      pointer: { type: 'pointer' },
      hand: { type: 'hand' },
      highlight: { type: 'highlight', color: color(0) },
      underline: { type: 'underline', color: color(0) },
      note: { type: 'note', color: color(0) },
      text: { type: 'text', color: color(0), size: 14 },
      image: { type: 'image', color: color(0) },
      ink: { type: 'ink', color: color(3), size: 2 },
      eraser: { type: 'eraser', size: 16 },
    },
    {},
    { deep: false },
  )

/**
 * Only the file is required. An explicit false survives the defaults below: without `sidebarOpen`
 * the sidebar starts open, with false it starts closed.
 */
export interface InitialOptions {
  curFile: LibraryFileRecord
  primaryViewState?: ViewState
  readOnly?: boolean
  useDarkModeForContent?: boolean
  currentReadingMode?: ReadingMode
  sidebarOpen?: boolean
  sidebarWidth?: number
}

/** Every field must be listed, even without a value: MobX observes only those that exist from the start. */
export const createState = (options: InitialOptions, tools: ReaderTools): ReaderState =>
  observable<ReaderState>(
    {
      curFile: options.curFile,
      application: null,
      failure: null,
      failureCause: undefined,
      annotations: [],
      selectedAnnotationIDs: [],
      currentReadingMode: options.currentReadingMode,
      filter: { query: '', colors: [], tags: [], authors: [] },
      readOnly: options.readOnly ?? false,
      authorName: '',
      useDarkModeForContent: options.useDarkModeForContent ?? true,
      tool: tools.pointer,
      thumbnails: [],
      outline: null,
      pageLabels: [],
      sidebarOpen: options.sidebarOpen ?? true,
      sidebarWidth: options.sidebarWidth ?? SIDEBAR_WIDTH,
      sidebarView: 'thumbnails',
      viewPopupWidth: ANNOTATIONS_VIEW_WIDTH,
      passwordPopup: null,
      contextMenu: null,
      tagsPopup: null,
      primaryViewState: options.primaryViewState ?? null,
      primaryViewStats: {},
      primaryViewAnnotationPopup: null,
      primaryViewSelectionPopup: null,
      primaryViewOverlayPopup: null,
      primaryViewFindState: {
        popupOpen: false,
        active: false,
        query: '',
        result: null,
        highlightAll: true,
        caseSensitive: false,
        entireWord: false,
      },
      scale: undefined,
      annotationsViewOpen: undefined,
    },
    {},
    { deep: false },
  )
