// Makes recordings with ffmpeg, and transcripts, for journeys and benchmarks.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { toTimestamp } from '../../base/subtitles/times'
import type { TranscriptItem } from '../../base/subtitles/types'

/**
 * Returns a test picture with a tone, or the tone alone. `ext` chooses the format, `startsAt` the second at which the
 * recording's own time begins, and `silentSeconds` how much later the tone does.
 */
export function makeRecording({
  seconds = 10,
  size = '640x360',
  ext = '.mp4',
  hasPicture = true,
  isPlain = false,
  startsAt = 0,
  silentSeconds = 0,
} = {}): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'recording-'))
  try {
    const path = join(folder, `recording${ext}`)
    const picture = [
      '-f',
      'lavfi',
      '-i',
      `${isPlain ? 'color=gray:' : 'testsrc2='}size=${size}:rate=30:duration=${seconds}`,
    ]
    const tone = [
      ...['-itsoffset', String(silentSeconds)],
      ...['-f', 'lavfi', '-i', `sine=frequency=440:duration=${seconds - silentSeconds}`],
    ]
    const encoders = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p']
    execFileSync('ffmpeg', [
      ...['-v', 'error', ...(hasPicture ? picture : []), ...tone],
      ...(hasPicture ? encoders : []),
      ...['-output_ts_offset', String(startsAt)],
      path,
    ])
    return readFileSync(path)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Returns a transcript with one cue for each text. All cues have the same length. */
export const makeTranscript = (texts: string[], cueSeconds = 2): TranscriptItem[] =>
  texts.map((text, index) => ({
    timestamps: { from: toTimestamp(index * cueSeconds), to: toTimestamp((index + 1) * cueSeconds) },
    text,
  }))
