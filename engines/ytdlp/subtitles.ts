// Chooses the subtitles of a video and parses them.
import { uniq } from 'es-toolkit'
import { timeToSeconds } from '../../base/subtitles/times'
import type { TimedText } from '../common/segment'
import type { MediaInfo } from './analyze'

export interface Track {
  language: string
  isAutomatic: boolean
}

type Tracks = Pick<MediaInfo, 'subtitles' | 'automatic_captions' | 'language'>

/** The code is used in a pattern and a file name. Sites also list their chat and comments as languages. */
const isLanguageCode = (code: string) =>
  /^\w[\w-]*$/.test(code) && !/^(all|live_chat|rechat|danmaku)$/.test(code)

/** Lists the author's subtitles first, then the automatic ones. */
export const listTracks = ({ subtitles, automatic_captions }: Tracks): Track[] =>
  [
    ...Object.keys(subtitles).map((language) => ({ language, isAutomatic: false })),
    ...Object.keys(automatic_captions).map((language) => ({ language, isAutomatic: true })),
  ].filter(({ language }) => isLanguageCode(language))

/** Without a wanted language, chooses the spoken one, or else English, or else the first. */
export function chooseTrack(info: Tracks, wanted?: string): Track | undefined {
  const all = listTracks(info)
  const spoken = info.language ?? all.find(({ language }) => language.endsWith('-orig'))?.language ?? 'en'
  for (const isAutomatic of [false, true]) {
    const tracks = all.filter((track) => track.isAutomatic === isAutomatic)
    const track = wanted
      ? findLanguage(tracks, wanted)
      : (findLanguage(tracks, spoken) ?? findLanguage(tracks, 'en') ?? tracks[0])
    if (track) return track
  }
}

function findLanguage(tracks: Track[], code: string): Track | undefined {
  const full = code.toLowerCase().replace('_', '-')
  return (
    tracks.find(({ language }) => language.toLowerCase() === full) ??
    tracks.find(({ language }) => language.toLowerCase().split('-')[0] === full.split('-')[0])
  )
}

/** Returns cues in ascending order, without empty or overlapping ones. */
export function parseSrt(srt: string, isAutomatic: boolean): TimedText[] {
  const cues: TimedText[] = []
  let linesBefore: string[] = []
  for (const { from, to, lines } of readCues(srt).sort((a, b) => a.from - b.from)) {
    // Automatic captions scroll, so each cue starts with the last line of the previous one.
    const text = (isAutomatic && lines[0] === linesBefore.at(-1) ? lines.slice(1) : lines).join(' ')
    if (lines.length) linesBefore = lines
    if (!text || to <= from) continue
    const last = cues.at(-1)
    if (last?.from === from) {
      Object.assign(last, { to: Math.max(last.to, to), text: uniq([last.text, text]).join(' ') })
      continue
    }
    if (last) last.to = Math.min(last.to, from)
    cues.push({ from, to, text })
  }
  return cues
}

const CUE_HEAD = /^(?:\d+\n)?(\d+:\d\d:\d\d[,.]\d{3}) --> (\d+:\d\d:\d\d[,.]\d{3}).*$/m
const MARKUP = /<\/?(?:[biu]|font)\b[^>]*>|\{\\[^}]*\}/gi

function readCues(srt: string) {
  const [, ...parts] = srt.replace(/^\uFEFF|\r/g, '').split(CUE_HEAD)
  const cues = []
  for (let index = 0; index < parts.length; index += 3) {
    const [from = '', to = '', body = ''] = parts.slice(index, index + 3)
    const lines = body.replace(MARKUP, '').replaceAll('\\h', ' ').split('\n')
    cues.push({
      from: msOf(from),
      to: msOf(to),
      lines: lines.map((line) => line.trim()).filter(Boolean),
    })
  }
  return cues
}

const msOf = (stamp: string) => Math.round(timeToSeconds(stamp) * 1000)
