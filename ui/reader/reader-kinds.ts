// How the reader treats each kind of annotation. What the host needs to know too is in `base/pdf/annotation-kinds.ts`.
import { Bookmark, Highlighter, type LucideIcon, Pencil, Scan, Type, Underline } from 'lucide-react'
import type { AnnotationPosition, AnnotationType, TextMarkup } from '../../base/pdf/types'
import type { TextPair } from '../common/texts'
import { HIGHLIGHT_COLOR_OPACITY, type ReaderTextKey, UNDERLINE_COLOR_OPACITY } from './constants'
import {
  drawArea,
  drawHighlight,
  drawNoteSign,
  drawStrokes,
  drawUnderline,
  type Sheet,
} from './core/painter/marks'
import { drawText } from './core/pictures/draw-text'
import type { Handle } from './core/view/shapes'

interface ReaderKind {
  icon: LucideIcon
  tool: Tool
  /** The opacity of its icon and of the colours to choose from. */
  iconOpacity: number
  /** The colours to choose from include black. */
  offersBlack: boolean
  /** Its tool adds one annotation and then switches to the pointer. */
  isAddedOnce: boolean

  /** Draws it on a page. `hasUsablePosition` has checked that the position fits the kind. */
  draw(sheet: Sheet, position: AnnotationPosition, color: string, text?: string): void
  /** On its page it is an editable field, and `draw` is used only for pictures of the page. */
  isTextBox: boolean
  /** It is drawn as a frame. While it is selected, the frame of the selection is drawn instead. */
  isFrame: boolean
  /** It can be drawn only when the characters of its page are known, which load later than the page. */
  needsLetters: boolean
  /** An icon on the page shows that it has comments. */
  hasCommentSign: boolean
  /** Whether a picture of its area is stored with it, for lists and exports, and whether text in it is recognised. */
  picture: 'none' | 'kept' | 'recognised'

  isMovable: boolean
  /** Where handles overlap, the first one is used. Kinds without handles cannot be resized. */
  handles: readonly Handle[]
  /** It consists only of its comment, which is opened for editing when it is added. */
  isComment: boolean
  /** If it was selected on its page, Delete in its empty comment deletes it. */
  isDeletedInComment: boolean
}

export interface Tool {
  text: TextPair
  size: number
  /** The sizes that the user can choose, if any. */
  range?: readonly [least: number, largest: number]
}

export const readerKinds: Record<AnnotationType, ReaderKind> = {
  highlight: {
    icon: Highlighter,
    tool: { text: ['sivu764', '选择文本，自动加高亮'], size: 12 },
    iconOpacity: HIGHLIGHT_COLOR_OPACITY,
    offersBlack: false,
    isAddedOnce: false,
    draw: drawHighlight,
    isTextBox: false,
    isFrame: false,
    needsLetters: false,
    hasCommentSign: true,
    picture: 'none',
    isMovable: false,
    handles: [],
    isComment: false,
    isDeletedInComment: true,
  },
  underline: {
    icon: Underline,
    tool: { text: ['sivu765', '选择文本，自动加下划线'], size: 12 },
    iconOpacity: UNDERLINE_COLOR_OPACITY,
    offersBlack: false,
    isAddedOnce: false,
    draw: drawUnderline,
    isTextBox: false,
    isFrame: false,
    needsLetters: true,
    hasCommentSign: true,
    picture: 'none',
    isMovable: false,
    handles: [],
    isComment: false,
    isDeletedInComment: true,
  },
  note: {
    icon: Bookmark,
    tool: { text: ['sivu836', '添加笔记'], size: 12 },
    iconOpacity: UNDERLINE_COLOR_OPACITY,
    offersBlack: false,
    isAddedOnce: true,
    draw: drawNoteSign,
    isTextBox: false,
    isFrame: false,
    needsLetters: false,
    hasCommentSign: false,
    picture: 'none',
    isMovable: true,
    handles: [],
    isComment: true,
    isDeletedInComment: true,
  },
  text: {
    icon: Type,
    tool: { text: ['sivu837', '添加文本'], size: 12, range: [12, 20] },
    iconOpacity: UNDERLINE_COLOR_OPACITY,
    offersBlack: true,
    isAddedOnce: true,
    draw: drawText,
    isTextBox: true,
    isFrame: false,
    needsLetters: false,
    hasCommentSign: false,
    picture: 'none',
    isMovable: true,
    handles: ['rotate', 'tr', 'tl', 'br', 'bl', 'l', 'r'],
    isComment: false,
    isDeletedInComment: true,
  },
  image: {
    icon: Scan,
    tool: { text: ['sivu838', '截图'], size: 12 },
    iconOpacity: UNDERLINE_COLOR_OPACITY,
    offersBlack: false,
    isAddedOnce: false,
    draw: drawArea,
    isTextBox: false,
    isFrame: true,
    needsLetters: false,
    hasCommentSign: true,
    picture: 'recognised',
    isMovable: false,
    handles: ['tr', 'tl', 'br', 'bl', 'l', 'r', 't', 'b'],
    isComment: false,
    isDeletedInComment: true,
  },
  ink: {
    icon: Pencil,
    tool: { text: ['sivu839', '绘图'], size: 5, range: [1, 10] },
    iconOpacity: UNDERLINE_COLOR_OPACITY,
    offersBlack: true,
    isAddedOnce: false,
    draw: drawStrokes,
    isTextBox: false,
    isFrame: false,
    needsLetters: false,
    hasCommentSign: false,
    picture: 'kept',
    isMovable: true,
    handles: ['tr', 'tl', 'br', 'bl'],
    isComment: false,
    isDeletedInComment: false,
  },
}

interface Markup {
  name: TextPair
  /** The menu entry that converts other text markup into this kind. */
  conversion: ReaderTextKey
  /** The code of the key that, with Ctrl and Alt, adds this markup to the current search result. */
  matchKey: string
}

export const textMarkups: Record<TextMarkup, Markup> = {
  highlight: { name: ['sivu389', '高亮'], matchKey: 'Digit1', conversion: 'sivu870' },
  underline: { name: ['sivu444', '下划线'], matchKey: 'Digit2', conversion: 'sivu871' },
}

export const textMarkupTypes = Object.keys(textMarkups) as TextMarkup[]
