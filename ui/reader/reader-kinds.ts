// What the reader does with each kind of annotation. `base/pdf/annotation-kinds.ts` says what every side has to know.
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
  /** How much of its colour its icon and the colours to choose from show. */
  iconOpacity: number
  /** The colours to choose from include black. */
  isWritten: boolean
  /** Its tool adds one annotation and gives way to the pointer. */
  isAddedOnce: boolean

  /** The position is one of this kind: the manager lets in no other. */
  draw(sheet: Sheet, position: AnnotationPosition, color: string, text?: string): void
  /** On its page it is a field for typing, and is drawn only in pictures of the page. */
  isTextBox: boolean
  /** It is drawn as a frame. While it is selected, the frame of the selection is drawn instead. */
  isFrame: boolean
  /** How it is drawn follows from the letters of its page, which come later than the page. */
  needsLetters: boolean
  /** A small sign on the page says that it has comments. */
  hasCommentSign: boolean
  /** Whether a picture of its place is kept with it, for lists and exports, and the text in it is recognised. */
  picture: 'none' | 'kept' | 'recognised'

  isMovable: boolean
  /** In the order in which they are taken where they lie over each other. Without any it keeps its size. */
  handles: readonly Handle[]
  /** It is nothing but its comment, which is opened with it. */
  isComment: boolean
  /** After it was chosen on its page, Delete in its empty comment deletes it. */
  isDeletedInComment: boolean
}

export interface Tool {
  text: TextPair
  size: number
  /** Of those whose size can be chosen. */
  range?: readonly [least: number, largest: number]
}

export const readerKinds: Record<AnnotationType, ReaderKind> = {
  highlight: {
    icon: Highlighter,
    tool: { text: ['sivu764', '选择文本，自动加高亮'], size: 12 },
    iconOpacity: HIGHLIGHT_COLOR_OPACITY,
    isWritten: false,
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
    isWritten: false,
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
    isWritten: false,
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
    isWritten: true,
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
    isWritten: false,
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
    isWritten: true,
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
  /** The entry that turns the other kinds of text markup into this one. */
  conversion: ReaderTextKey
  /** With Ctrl and Alt it marks the match of a search. */
  matchKey: string
}

export const textMarkups: Record<TextMarkup, Markup> = {
  highlight: { name: ['sivu389', '高亮'], matchKey: 'Digit1', conversion: 'sivu870' },
  underline: { name: ['sivu444', '下划线'], matchKey: 'Digit2', conversion: 'sivu871' },
}

export const textMarkupTypes = Object.keys(textMarkups) as TextMarkup[]
