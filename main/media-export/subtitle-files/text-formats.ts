// SRT, WebVTT and LRC: lists of times and texts.
import { toTimestamp } from '../../../base/subtitles/times'
import type { SubtitleCue } from '../../../base/subtitles/types'
import { normalizeSubtitleText } from '../../../base/subtitles/wrap'

/** A cue keeps the number of its place in the list, also when one before it is empty. */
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

/** A line may begin with several times. An invisible character before the bracket makes it text. */
const LEADING_TIME = /^\[(?=\d)/

/** An empty line would end the cue. */
const withoutEmptyLines = (text: string) => normalizeSubtitleText(text).replace(/\n\s*\n/g, '\n')

const escapeVtt = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

const toClock = (seconds: number) => toTimestamp(Number.isFinite(seconds) ? seconds : 0)
const toVttClock = (seconds: number) => toClock(seconds).replace(',', '.')

/** Minutes go on beyond 59. */
function toLrcClock(seconds: number): string {
  const hundredths = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds * 100)) : 0
  const parts = [hundredths / 6000, (hundredths / 100) % 60, hundredths % 100].map((part) =>
    String(Math.floor(part)).padStart(2, '0'),
  )
  return `${parts[0]}:${parts[1]}.${parts[2]}`
}
