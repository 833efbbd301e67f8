// A card is the picture of one cue: its box with the lines, and around it room for the glow of the letters.
import type { MediaSubtitleStyle, SubtitleMode } from '../../../base/subtitles/types'

export interface CardRequest {
  texts: string[]
  /** The language of the window, because some characters look different in Japanese and in Chinese. */
  language: string
  frame: { width: number; height: number }
  subtitleMode: SubtitleMode
  subtitleStyle: MediaSubtitleStyle
  translationSubtitleStyle: MediaSubtitleStyle
}

/** Everything that decides how a card looks. Lengths are pixels of the frame. */
export interface CardLayout {
  boxWidth: number
  boxHeight: number
  /** Around the box, on all sides. */
  margin: number
  paddingY: number
  borderRadius: number
  background: string
  language: string
  blocks: CardBlock[]
}

export interface CardBlock {
  lines: string[]
  lineHeight: number
  fontSize: number
  fontFamily: string
  textColor: string
  strokeColor: string
  strokeWidth: number
}
