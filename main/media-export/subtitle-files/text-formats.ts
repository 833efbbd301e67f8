// Writes cues in the formats SRT, WebVTT and LRC.
import { toTimestamp } from '../../../base/subtitles/times'
import type { SubtitleCue } from '../../../base/subtitles/types'
import { normalizeSubtitleText } from '../../../base/subtitles/wrap'

/** Cues are numbered by their place in the list. Empty ones are left out, but counted. */
export const toSrt = (cues: readonly SubtitleCue[]): string =>
  cues
    .map(({ start, end, text }, index) => {
      const lines = withoutEmptyLines(text)
      return lines && `${index + 1}\n${toClock(start)} --> ${toClock(end)}\n${lines}`
    })
    .filter(Boolean)
    .join('\n\n')

export function toVtt(cues: readonly SubtitleCue[]): string {
  const blocks = cues.map(({ start, end, text }) => {
    const lines = escapeVtt(withoutEmptyLines(text))
    return lines && `${toVttClock(start)} --> ${toVttClock(end)}\n${lines}`
  })
  return ['WEBVTT', ...blocks.filter(Boolean)].join('\n\n')
}

export const toLrc = (cues: readonly SubtitleCue[]): string =>
  cues
    .map(({ start, text }) => {
      const line = withoutEmptyLines(text).replaceAll('\n', ' / ')
      return line && `[${toLrcClock(start)}]${line.replace(LEADING_TIME, '\u2060[')}`
    })
    .filter(Boolean)
    .join('\n')

/** In LRC a line can begin with several times. An invisible character before the bracket marks it as text. */
const LEADING_TIME = /^\[(?=\d)/

/** An empty line would end the cue. */
const withoutEmptyLines = (text: string) => normalizeSubtitleText(text).replace(/\n\s*\n/g, '\n')

const escapeVtt = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

const toClock = (seconds: number) => toTimestamp(Number.isFinite(seconds) ? seconds : 0)
const toVttClock = (seconds: number) => toClock(seconds).replace(',', '.')

/** LRC has no hours, so the minutes can exceed 59. */
function toLrcClock(seconds: number): string {
  const hundredths = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds * 100)) : 0
  const parts = [hundredths / 6000, (hundredths / 100) % 60, hundredths % 100].map((part) =>
    String(Math.floor(part)).padStart(2, '0'),
  )
  return `${parts[0]}:${parts[1]}.${parts[2]}`
}
