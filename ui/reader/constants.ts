// Colours, sizes, steps and default texts that the reader's engine, its screens and the EPUB reader share. The icons of
// the tools are in `page/toolbar/icons.tsx`.
import { ANNOTATION_COLORS as PALETTE } from '../../base/pdf/annotation-colors'
import { hexToRGBA } from '../../base/pdf/hex-colors'
import type { ToolType } from '../../base/pdf/types'
import type { TextKey } from '../common/texts'

export type ColorPair = readonly [name: TextKey, color: string]

export const ANNOTATION_COLORS: readonly ColorPair[] = PALETTE

/** Offered in addition to the others for ink and text boxes. */
export const EXTRA_INK_AND_TEXT_COLORS: readonly ColorPair[] = [['sivu860', '#000000']]

export const HIGHLIGHT_COLOR_OPACITY = 0.6
/** Also used for all other kinds except highlights. */
export const UNDERLINE_COLOR_OPACITY = 0.8

/** Marks selected text and, for a moment, the place that a link leads to. */
export const SELECTION_COLOR = hexToRGBA('#567ce1', 0.4)
/** Marks text that was sent to a translation or a note. */
export const SELECTION_TRANSLATE_COLOR = '#ffeb3b'
/** In percent. Thin strokes look paler than areas, so exports draw them darker. */
export const DARKEN_INK_AND_TEXT_COLOR = 5

/** The width and height of a note, in PDF units. */
export const PDF_NOTE_DIMENSIONS = 10
/** In PDF units. An area that is narrower or lower than this was drawn by accident. */
export const MIN_IMAGE_ANNOTATION_SIZE = 10
/** In characters of the position's JSON text. */
export const ANNOTATION_POSITION_MAX_SIZE = 65000
/** The minimum width of the annotation sidebar, in pixels, and its width when it opens. */
export const ANNOTATIONS_VIEW_WIDTH = 220

export const FIND_RESULT_COLOR_ALL_LIGHT = 'rgba(180,0,170,0.3)'
export const FIND_RESULT_COLOR_CURRENT_LIGHT = 'rgba(0,100,0,0.3)'
export const FIND_RESULT_COLOR_ALL_DARK = 'rgba(180,0,170,0.35)'
export const FIND_RESULT_COLOR_CURRENT_DARK = 'rgba(0,100,0,0.35)'

/** Fine steps for thin strokes, then steps of 0.5 up to 25. */
export const INK_ANNOTATION_WIDTH_STEPS: readonly number[] = [
  ...[0.2, 0.4, 0.6, 0.8],
  ...Array.from({ length: 49 }, (_, index) => 1 + index / 2),
]
export const TEXT_ANNOTATION_FONT_SIZE_STEPS: readonly number[] = [
  10, 12, 14, 18, 24, 36, 48, 64, 72, 96, 144, 192,
]

export const DEBOUNCE_STATE_CHANGE = 300 // ms
export const DEBOUNCE_STATS_CHANGE = 100 // ms
export const DEBOUNCE_FIND_POPUP_INPUT = 500 // ms

/** Returns the colour last used with a tool, or undefined if none is stored. */
export const storedToolColor = (tool: ToolType) => {
  const color = localStorage.getItem(colorKey(tool))
  return ANNOTATION_COLORS.find((pair) => pair[1] === color)
}

export const storeToolColor = (tool: ToolType, color: string) => localStorage.setItem(colorKey(tool), color)

const colorKey = (tool: ToolType) => `pdf:${tool}_color`

/** The reader's texts for languages that have none for a key. */
export const SIVU_DEFAULTS = {
  sivu18: '删除',
  sivu840: '橡皮擦',
  sivu850: '红',
  sivu851: '浅红',
  sivu852: '橙',
  sivu853: '黄',
  sivu854: '绿',
  sivu855: '浅绿',
  sivu856: '浅青',
  sivu857: '蓝',
  sivu858: '紫',
  sivu859: '浅紫',
  sivu860: '黑',
  sivu861: '提取页面内容',
  sivu768: '放大',
  sivu767: '缩小',
  sivu865: '自动缩放',
  sivu866: '页面宽度',
  sivu867: '页面高度',
  sivu868: '下一页',
  sivu869: '上一页',
  sivu870: '转为高亮',
  sivu871: '转为下划线',
  sivu874: '向左旋转',
  sivu875: '向右旋转',
  sivu233: '清除筛选',
} as const satisfies Partial<Record<TextKey, string>>

export type ReaderTextKey = keyof typeof SIVU_DEFAULTS
