// The types of transcripts and subtitles. Sizes in styles apply to a frame that is 720 pixels high.

/** A short piece of recognised speech. Translations and paragraphs refer to it by its index in the list. */
export interface TranscriptItem {
  /** As "01:02:03,456". */
  timestamps: { from: string; to: string }
  /** Trimmed and never empty. */
  text: string
}

/** A text that is shown or exported for a time. `end` is greater than `start`, both in seconds. */
export interface SubtitleCue {
  start: number
  end: number
  /** With two languages: the original, a line break and the translation. */
  text: string
}

export interface TranslationItem {
  text?: string
  [more: string]: unknown
}

/** By `translateId`; the item at an index translates the transcript item at that index. */
export type TranslationMap = ReadonlyMap<string, readonly TranslationItem[]>

export type SubtitleMode = 'original' | 'translation' | 'bilingual'

/** How subtitles are shown for one file. */
export interface MediaSubtitleState {
  showSubtitle: boolean
  subtitleMode: SubtitleMode
  translateId: string | null
}

export type SubtitleAnimation = 'none' | 'fade' | 'pop' | 'slide-up'

export interface MediaSubtitleStyle {
  textColor: string
  fontSize: number
  /** A CSS list of families. */
  fontFamily: string
  maxWidthPercent: number
  /** The horizontal centre of the box. */
  xPercent: number
  /** The distance of the box from the edge that `anchor` names. */
  yPercent: number
  anchor: 'top' | 'bottom'
  strokeColor: string
  strokeWidth: number
  backgroundColor: string
  backgroundOpacity: number
  animationPreset: SubtitleAnimation
}

/** A style for a frame of a certain height. */
export interface ResolvedSubtitleStyle extends MediaSubtitleStyle {
  renderFontSize: number
  renderStrokeWidth: number
}

/** Everything that is needed to draw or export the subtitles of one file. */
export interface MediaSubtitleRenderProps {
  /** A `file:` address, or empty. */
  src: string
  sourceFileName: string
  isAudio: boolean
  showSubtitle: boolean
  subtitleMode: SubtitleMode
  subtitleText: string
  transcriptItems: SubtitleCue[]
  subtitleStyle: MediaSubtitleStyle
  translationSubtitleStyle: MediaSubtitleStyle
  durationInSeconds: number
  width: number
  height: number
}
