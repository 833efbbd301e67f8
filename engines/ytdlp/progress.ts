// Combines the progress of all streams of a download into one rising percentage. Video and audio are downloaded in turn.
import { sum } from 'es-toolkit'
import { z } from 'zod'

const MIN_REPORT_GAP_MS = 250
/** Callers take 100 for finished, but after the last byte the streams must still be joined. */
const MAX_RUNNING_PERCENTAGE = 99

const figure = z.number().nullish().catch(undefined)
const label = z
  .string()
  .catch('')
  .transform((text) => (/\d/.test(text) ? text.trim() : '')) // Drops the value "Unknown".

export const streamsSchema = z.array(z.object({ format_id: z.string(), tbr: figure })).catch([])

export const stepSchema = z.object({
  downloaded_bytes: figure,
  total_bytes: figure,
  fragment_index: figure,
  fragment_count: figure,
  _speed_str: label,
  _eta_str: label,
})

type Step = z.infer<typeof stepSchema>

export interface Progress {
  percentage: number
  speed: string
  eta: string
}

/** `streams` is empty if there is only one. Returns a function that must be called with each of yt-dlp's steps. */
export function trackProgress(streams: z.infer<typeof streamsSchema>, report: (progress: Progress) => void) {
  const hasBitRates = streams.every(({ tbr }) => tbr)
  const weights = streams.length ? streams.map(({ tbr }) => (hasBitRates ? Number(tbr) : 1)) : [1]
  let percentage = 0
  let reportedAt = 0
  return (formatId: string, step: Step) => {
    const index = Math.max(
      0,
      streams.findIndex(({ format_id }) => format_id === formatId),
    )
    const done = sum(weights.slice(0, index)) + Number(weights[index]) * fractionOf(step)
    const reached = Math.min(MAX_RUNNING_PERCENTAGE, Math.floor((done / sum(weights)) * 100))
    if (reached <= percentage && Date.now() - reportedAt < MIN_REPORT_GAP_MS) return
    percentage = Math.max(percentage, reached)
    reportedAt = Date.now()
    report({ percentage, speed: step._speed_str, eta: step._eta_str })
  }
}

/** Counts fragments if the size is unknown, since yt-dlp's estimate of the size jumps back and forth. */
function fractionOf({ downloaded_bytes, total_bytes, fragment_index, fragment_count }: Step): number {
  if (total_bytes) return (downloaded_bytes ?? 0) / total_bytes
  return fragment_count ? (fragment_index ?? 0) / fragment_count : 0
}
