// The operation `downloadSubtitle`.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { escape as escapeHtml, uniq } from 'es-toolkit'
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { EngineError } from '../common/errors'
import { type Job, runJob } from '../common/jobs'
import { optional, optionalText } from '../common/options'
import { writeOutput } from '../common/output-files'
import { type Segment, toSegment } from '../common/segment'
import { readInfo } from './analyze'
import { destinationSchema, reserveBasePath } from './destination'
import { runYtdlp, type Source, sourceSchema } from './run'
import { chooseTrack, listTracks, parseSrt, type Track } from './subtitles'

/**
 * Keeps the error message short, since a site may offer automatic captions in many languages. The
 * author's languages come first in the list, so they are cut last.
 */
const MAX_NAMED_LANGUAGES = 12

const requestSchema = sourceSchema.extend({
  ...destinationSchema.shape,
  lang: optionalText,
  formats: optional(z.array(z.string())),
  generateJson: optional(z.boolean()),
  generateTxt: optional(z.boolean()),
})

export const downloadSubtitle = (context: PluginContext, options: unknown) =>
  runJob(context, options, async (job) => {
    const request = requestSchema.parse(options)
    const info = await readInfo(job, request)
    const track = chooseTrack(info, request.lang)
    const languages = uniq(listTracks(info).map(({ language }) => language)).slice(0, MAX_NAMED_LANGUAGES)
    // Without `lang`, chooseTrack falls back to the first track, so a missing track then means
    // that none is listed. With `lang`, the message names the languages that could be asked for
    // instead.
    if (!track) throw new EngineError(languages.length ? texts.onlyOthers(languages.join(', ')) : texts.none)
    const jsonSubs = await fetchSegments(job, request, track)
    // A delivered file may still hold no cue with text. This is checked before a path is reserved,
    // so the failure creates no folder.
    if (!jsonSubs.length) throw new EngineError(texts.none)

    // The language goes after the reserved path, which is free with any ending: if "Talk.de.vtt"
    // exists, the English file becomes "Talk (2).en.vtt".
    const basePath = `${await reserveBasePath(job, request, info.title)}.${track.language}`
    const pureTexts = jsonSubs.map(({ text }) => text).join('\n')
    // Only one of the two formats is written, the first that the caller names: ["vtt", "srt"]
    // gives vtt, and so does a list with neither.
    const format = request.formats?.find((name) => name === 'vtt' || name === 'srt') ?? 'vtt'
    const path = await writeOutput(job, `${basePath}.${format}`, (format === 'srt' ? toSrt : toVtt)(jsonSubs))
    if (request.generateJson) await writeOutput(job, `${basePath}.json`, JSON.stringify(jsonSubs, null, 2))
    if (request.generateTxt) await writeOutput(job, `${basePath}.txt`, `${pureTexts}\n`)
    return { success: true, path, title: info.title, jsonSubs, pureTexts }
  })

async function fetchSegments(job: Job, source: Source, { language, isAutomatic }: Track): Promise<Segment[]> {
  // Converting to SRT means that one parser is enough. The fixed output name matters for the next
  // step: yt-dlp puts the language before the extension, as in "subtitles.en.srt".
  await runYtdlp(job, source, [
    ...['--skip-download', isAutomatic ? '--write-auto-subs' : '--write-subs', '--sub-langs', language],
    ...['--sub-format', 'srt/vtt/ttml/best', '--convert-subs', 'srt', '-o', 'subtitles.%(ext)s'],
  ])
  const srt = await readFile(join(job.folder, `subtitles.${language}.srt`), 'utf8').catch((cause) => {
    throw new EngineError(texts.notDelivered, { cause }) // Older versions of yt-dlp only warn.
  })
  return parseSrt(srt, isAutomatic).map(toSegment)
}

const timesOf = ({ timestamps }: Segment) => `${timestamps.from} --> ${timestamps.to}`

const toSrt = (segments: Segment[]) =>
  segments.map((segment, index) => `${index + 1}\n${timesOf(segment)}\n${segment.text}\n`).join('\n')

/**
 * WebVTT wants a point before the milliseconds, and gives &, < and > a meaning of their own. Only
 * these three are escaped, so quotes stay as they are.
 */
function toVtt(segments: Segment[]): string {
  const cues = segments.map(
    (segment) => `${timesOf(segment).replaceAll(',', '.')}\n${segment.text.replace(/[&<>]/g, escapeHtml)}\n`,
  )
  // The header's own line break and the joining one make the blank line that must precede the
  // first cue.
  return ['WEBVTT\n', ...cues].join('\n')
}

const texts = {
  none: {
    en: 'This video has no subtitles; download it and transcribe it instead.',
    zh: '该视频没有字幕，请先下载再转录。',
    zh_tw: '這部影片沒有字幕，請先下載再轉寫。',
    ja: 'この動画には字幕がありません。ダウンロードして書き起こしてください。',
  },
  onlyOthers: (languages: string) => ({
    en: `This video has no subtitles in that language; choose one that it has (${languages}).`,
    zh: `该视频没有这种语言的字幕，请从已有的语言中选择（${languages}）。`,
    zh_tw: `這部影片沒有這種語言的字幕，請從現有的語言中選擇（${languages}）。`,
    ja: `この動画にその言語の字幕はありません。用意されている言語（${languages}）から選んでください。`,
  }),
  notDelivered: {
    en: "The site didn't deliver the subtitles; please try again later.",
    zh: '网站没有返回字幕，请稍后重试。',
    zh_tw: '網站沒有傳回字幕，請稍後再試。',
    ja: 'サイトから字幕を取得できませんでした。しばらくしてから、もう一度お試しください。',
  },
}
