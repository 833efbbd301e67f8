// A piece of a transcript or of subtitles.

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
  timestamps: { from: timestamp(from), to: timestamp(to) },
  text,
})

export function msOfTimestamp(text: string): number {
  const [hours = 0, minutes = 0, seconds = 0, ms = 0] = text.split(/[:,.]/).map(Number)
  return ((hours * 60 + minutes) * 60 + seconds) * 1000 + ms
}

function timestamp(ms: number): string {
  const hours = String(Math.floor(ms / 3_600_000)).padStart(2, '0')
  return hours + new Date(ms).toISOString().slice(13, 23).replace('.', ',')
}
