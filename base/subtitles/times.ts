// Converts the times of transcripts between seconds and stamps such as "01:02:03,456".

const SECONDS = /^\d+(\.\d+)?$/

/** Takes seconds, a stamp or a whole time line of a subtitle file. Returns "" for everything else. */
export function toTimestamp(value: unknown): string {
  if (typeof value === 'number') return Number.isFinite(value) ? stampOf(value) : ''
  if (typeof value !== 'string') return ''
  const text = startOf(value)
  if (SECONDS.test(text)) return stampOf(Number(text))
  return /^\d\d:\d\d:\d\d$/.test(text) ? `${text},000` : text.replace('.', ',')
}

/** Returns NaN for an invalid stamp. */
export function timeToSeconds(stamp: string): number {
  const [hours = '0', minutes = '0', seconds = '0'] = stamp.split(':')
  return (
    Number.parseInt(hours, 10) * 3600 +
    Number.parseInt(minutes, 10) * 60 +
    Number.parseFloat(seconds.replace(',', '.'))
  )
}

/** Reads the times of segments as plugins write them. Never negative. */
export function parseTranscriptTimeToSeconds(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.max(0, value) : 0
  if (typeof value !== 'string') return 0
  const text = startOf(value).replace(',', '.')
  if (SECONDS.test(text)) return Number(text)
  const parts = text.split(':').map(Number)
  if (parts.length !== 3) return 0
  const [hours = 0, minutes = 0, seconds = 0] = parts
  return Math.max(0, hours * 3600 + minutes * 60 + seconds)
}

/** Returns "02:05", or "01:02:05" from one hour on. */
export function formatTime2(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  const parts = [Math.floor(whole / 60) % 60, whole % 60]
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600))
  return parts.map((part) => pad(part, 2)).join(':')
}

const startOf = (text: string) => text.split(' --> ', 1)[0]?.trim() ?? ''

function stampOf(seconds: number): string {
  const ms = Math.max(0, Math.round(seconds * 1000))
  const clock = [ms / 3_600_000, (ms / 60_000) % 60, (ms / 1000) % 60].map((part) => pad(Math.floor(part), 2))
  return `${clock.join(':')},${pad(ms % 1000, 3)}`
}

const pad = (value: number, digits: number) => String(value).padStart(digits, '0')
