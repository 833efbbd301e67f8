// A segment of a transcript or of subtitles.
import { toTimestamp } from '../../base/subtitles/times'

/** Text with its times in milliseconds. */
export interface TimedText {
  from: number
  to: number
  text: string
}

/** The form in which callers get a segment. */
export interface Segment {
  /** In the format HH:MM:SS,mmm. */
  timestamps: { from: string; to: string }
  text: string
}

export const toSegment = ({ from, to, text }: TimedText): Segment => ({
  timestamps: { from: toTimestamp(from / 1000), to: toTimestamp(to / 1000) },
  text,
})
