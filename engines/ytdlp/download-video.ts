// The operation `downloadVideo`.
import { readdir } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { PluginContext } from '../../base/plugin/context'
import { type Job, runJob } from '../common/jobs'
import { optionalText } from '../common/options'
import { placeOutput } from '../common/output-files'
import { parseInfo } from './analyze'
import { destinationSchema, reserveBasePath } from './destination'
import { type Progress, stepSchema, streamsSchema, trackProgress } from './progress'
import { noMedia, runYtdlp, type Source, sourceSchema } from './run'

const requestSchema = sourceSchema.extend({
  ...destinationSchema.shape,
  filename: optionalText.transform((name) => name?.replace(MEDIA_ENDING, '')),
  uuid: optionalText,
})

/** The extension is removed, since the file gets the one of the format that was downloaded. */
const MEDIA_ENDING = /\.(mp[34]|m4[av]|mkv|mov|webm|flv|avi|ts|3gp|og[agv]|opus|aac|wav|flac|unknown_video)$/i

const DOWNLOAD_ARGS = [
  // The names are fixed, because "-o" expands "%(…)s" and follows "../".
  ...['-o', 'media.%(ext)s', '-o', 'thumbnail:cover.%(ext)s', '--write-thumbnail', '--no-mtime'],
  // By default yt-dlp skips a missing fragment, and reports the video with the gap as downloaded.
  '--no-skip-unavailable-fragments',
  ...['--no-simulate', '--print', 'before_dl:{"start": %(.{title,extractor,requested_formats})j}'],
  ...['--print', 'after_move:{"path": %(filepath)j}'],
  ...['--progress', '--newline', '--progress-template'],
  'download:{"formatId": %(info.format_id)j, "step": %(progress)j}',
]

export const downloadVideo = (context: PluginContext, options: unknown) =>
  runJob(context, options, async (job) => {
    const request = requestSchema.parse(options)
    const report = (progress: Progress, filename: string) =>
      context.eventEmitter('download:progress', { uuid: request.uuid, ...progress, filename })
    const { file, title } = await fetchMedia(job, request, (progress, pageTitle) =>
      report(progress, request.filename ?? pageTitle),
    )
    const cover = (await readdir(job.folder)).find((name) => /^cover\.(jpe?g|png|webp|gif|avif)$/.test(name))
    const basePath = await reserveBasePath(job, request, request.filename ?? title)
    const path = await placeOutput(job, file, basePath + extname(file))
    const thumbnail = cover && (await placeOutput(job, join(job.folder, cover), `${basePath}.${cover}`))
    report({ percentage: 100, speed: '', eta: '' }, basename(path))
    return { path, thumbnail }
  })

async function fetchMedia(job: Job, source: Source, report: (progress: Progress, title: string) => void) {
  let title = ''
  let file = ''
  let onStep: ReturnType<typeof trackProgress> | undefined
  await runYtdlp(job, source, DOWNLOAD_ARGS, (line) => {
    if (!line.startsWith('{')) return
    const { start, formatId, step, path } = JSON.parse(line)
    if (start) {
      title = parseInfo(start).title
      onStep = trackProgress(streamsSchema.parse(start.requested_formats), (now) => report(now, title))
    }
    if (step) onStep?.(formatId, stepSchema.parse(step))
    if (path) file = join(job.folder, basename(path))
  })
  if (!file || !(await holdsMedia(job, file))) throw noMedia()
  return { file, title }
}

/** yt-dlp treats anything that isn't a web page as a video, even a login page that a server sends instead of the stream. */
const holdsMedia = ({ context }: Job, path: string): Promise<boolean> =>
  context.ffmpeg.probe(path).then(
    ({ streams }) => streams.some(({ codec_type }) => codec_type === 'video' || codec_type === 'audio'),
    () => false,
  )
