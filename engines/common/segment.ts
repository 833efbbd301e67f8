// A piece of a transcript or of subtitles.
import { toTimestamp } from '../../base/subtitles/times'

/** Text with its times in milliseconds. */
export interface TimedText {
  from: number
  to: number
  text: string
}

/** As callers get it. */
export interface Segment {
  /** As HH:MM:SS,mmm. */
  timestamps: { from: string; to: string }
  text: string
}

export const toSegment = ({ from, to, text }: TimedText): Segment => ({
  timestamps: { from: toTimestamp(from / 1000), to: toTimestamp(to / 1000) },
  text,
})
