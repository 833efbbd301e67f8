// Colours, sizes, steps and default texts that the reader's engine, its screens and the EPUB reader share.
// The icons of the tools are in `page/icons.tsx`.
import { ANNOTATION_COLORS as PALETTE } from '../../base/pdf/annotation-colors'
import { hexToRGBA } from '../../base/pdf/hex-colors'
import type { ToolType } from '../../base/pdf/types'
import type { TextKey } from '../common/texts'

export type ColorPair = readonly [name: TextKey, color: string]

export const ANNOTATION_COLORS: readonly ColorPair[] = PALETTE

/** Offered after the others where only ink and text boxes are concerned. */
export const EXTRA_INK_AND_TEXT_COLORS: readonly ColorPair[] = [['sivu860', '#000000']]

export const HIGHLIGHT_COLOR_OPACITY = 0.6
/** Also for whatever is no highlight. */
export const UNDERLINE_COLOR_OPACITY = 0.8

/** Selected text, and the flash of a place that one has been led to. */
export const SELECTION_COLOR = hexToRGBA('#567ce1', 0.4)
/** Text on its way to a translation or a note. */
export const SELECTION_TRANSLATE_COLOR = '#ffeb3b'
/** Percent; thin strokes look paler than areas. */
export const DARKEN_INK_AND_TEXT_COLOR = 5

/** PDF units: the side of the square of a note. */
export const PDF_NOTE_DIMENSIONS = 10
/** PDF units, in both directions; a smaller area is a slip of the hand. */
export const MIN_IMAGE_ANNOTATION_SIZE = 10
/** Characters of JSON text. */
export const ANNOTATION_POSITION_MAX_SIZE = 65000
/** Pixels: the annotation sidebar when it opens, and its least width. */
export const ANNOTATIONS_VIEW_WIDTH = 220

export const FIND_RESULT_COLOR_ALL_LIGHT = 'rgba(180,0,170,0.3)'
export const FIND_RESULT_COLOR_CURRENT_LIGHT = 'rgba(0,100,0,0.3)'
export const FIND_RESULT_COLOR_ALL_DARK = 'rgba(180,0,170,0.35)'
export const FIND_RESULT_COLOR_CURRENT_DARK = 'rgba(0,100,0,0.35)'

/** Fine steps for thin strokes, then halves up to 25. */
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

/** The colour last used with a tool, as one of the table; undefined when none is remembered. */
export const storedToolColor = (tool: ToolType) => {
  const color = localStorage.getItem(colorKey(tool))
  return ANNOTATION_COLORS.find((pair) => pair[1] === color)
}

export const storeToolColor = (tool: ToolType, color: string) => localStorage.setItem(colorKey(tool), color)

const colorKey = (tool: ToolType) => `pdf:${tool}_color`

/** What the reader shows where the language has no text for a key. */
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
