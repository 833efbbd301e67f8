// The operation `analyze`. It describes the video of a page, without its stream addresses, headers and cookies.
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { type Job, runJob } from '../common/jobs'
import { plainName } from '../common/output-files'
import { noMedia, runYtdlp, type Source, sourceSchema } from './run'

/** yt-dlp writes null for unknown values, and the types of some fields differ between its extractors. */
const lenient = <T extends z.ZodType>(schema: T) => schema.optional().catch(undefined)
const text = lenient(z.string())
const number = lenient(z.number())
const tracks = z.record(z.string(), z.array(z.object({ ext: text, name: text }))).catch({})

const infoSchema = z
  .object({
    title: z.string().catch(''),
    description: text,
    thumbnail: text,
    duration: number,
    language: text,
    categories: lenient(z.array(z.string())),
    tags: lenient(z.array(z.string())),
    quality: number,
    subtitles: tracks,
    automatic_captions: tracks,
    chapters: lenient(z.array(z.object({ title: text, start_time: number, end_time: number }))),
    ext: text,
    video_ext: text,
    audio_ext: text,
    format: text,
    format_id: text,
    format_note: text,
    extractor: text,
  })
  // yt-dlp adds a number to the title of a page's <video> elements, even if there is only one.
  .transform(({ extractor, title, ...info }) => ({
    ...info,
    title: extractor === 'html5' ? title.replace(/ \(1\)$/, '') : title,
  }))

export type MediaInfo = z.infer<typeof infoSchema>

export const parseInfo = (info: unknown): MediaInfo => infoSchema.parse(info)

export const analyze = (context: PluginContext, options: unknown) =>
  runJob(context, options, async (job) => {
    const source = sourceSchema.parse(options)
    const info = await readInfo(job, source)
    const filename = `${plainName(info.title, 'media')}.${plainName(info.ext, 'mp4')}`
    // The window sends this back as the download request, so `url` is the address of the page and not of the stream.
    return { ...info, url: source.url, filename, localFilename: filename }
  })

export async function readInfo(job: Job, source: Source): Promise<MediaInfo> {
  const lines: string[] = []
  await runYtdlp(job, source, ['--dump-json'], (line) => lines.push(line))
  if (!lines[0]) throw noMedia()
  return parseInfo(JSON.parse(lines[0]))
}
