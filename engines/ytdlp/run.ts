// Runs yt-dlp for one page.
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { z } from 'zod'
import { isDiskFull } from '../../base/errors/program-output'
import { isLoopback } from '../../base/loopback'
import { EngineError } from '../common/errors'
import type { Job } from '../common/jobs'
import { optionalText } from '../common/options'
import { programFailure } from '../common/programs'
import { requireYtdlp } from './program'

export const sourceSchema = z.object({
  url: z
    .string()
    .trim()
    .regex(/^https?:\/\//i),
  proxy: optionalText,
})

export type Source = z.infer<typeof sourceSchema>

/** Prefers formats that the window can play. */
const FORMAT_ARGS = ['-S', 'vcodec:h264,res:1080,acodec:aac', '--merge-output-format', 'mp4']
const MAX_ERROR_OUTPUT_CHARS = 16_000

const proxyAgentSchema = z.object({
  proxy: z.union([
    z.instanceof(URL).transform(String),
    z.object({ host: z.string(), port: z.number() }).transform(({ host, port }) => `socks://${host}:${port}`),
  ]),
})

/** Runs yt-dlp in the job's folder, and calls `onLine` with each line of the standard output. */
export async function runYtdlp(job: Job, source: Source, args: string[], onLine?: (line: string) => void) {
  const { context, signal, folder } = job
  const proxy = proxyFor(job, source)
  const child = context.startProcess(
    await requireYtdlp(context),
    [
      ...['--ignore-config', '--no-playlist', '--playlist-items', '1', '--no-colors', '--encoding', 'utf-8'],
      ...['--ffmpeg-location', context.ffmpegPath, ...FORMAT_ARGS],
      ...(proxy ? [] : ['--proxy', '']),
      ...[...args, '--', source.url],
    ],
    // The proxy is passed in the environment: its address may contain a password, and every user of the machine can read
    // arguments.
    { signal, cwd: folder, env: { ...process.env, http_proxy: proxy, https_proxy: proxy, ...NO_PROXY } },
  )
  child.stdin.end()
  let stderr = ''
  child.stderr.setEncoding('utf8').on('data', (text) => {
    stderr = (stderr + text).slice(-MAX_ERROR_OUTPUT_CHARS)
  })
  const readLines = async () => {
    for await (const line of createInterface(child.stdout)) onLine?.(line)
  }
  const [[code, killedBy]] = await Promise.all([once(child, 'close'), readLines()])
  if (code === 0) return
  const reason = !isDiskFull(stderr) && reasonIn(stderr)
  throw reason ? fetchFailure(reason) : programFailure('yt-dlp', { code, signal: killedBy, stderr })
}

const NO_PROXY = { no_proxy: 'localhost,127.0.0.1,::1' }

/** Calls of the agent have no `proxy`, but their context has the proxy agent. */
function proxyFor({ context }: Job, { url, proxy }: Source): string | undefined {
  if (isLoopback(url)) return undefined
  const address = proxy ?? proxyAgentSchema.safeParse(context.httpAgent).data?.proxy
  return address?.replace(/^socks:/i, 'socks5:') // yt-dlp reads "socks" as version 4.
}

function reasonIn(stderr: string): string | undefined {
  const line = stderr.split('\n').findLast((text) => text.startsWith('ERROR:'))
  return line
    ?.replace(/^ERROR:\s*(\[generic\] (None: )?)?/, '')
    .replace(/[;.,]?\s*(\(caused by |please report this issue).*/is, '')
    .replace(/:\s*https?:\S+$/, '') // The task that failed has the address already.
    .trim()
}

const fetchFailure = (reason: string) =>
  new EngineError({
    en: `yt-dlp couldn't fetch this page (${reason}); check the address and your connection, or update yt-dlp.`,
    zh: `yt-dlp 无法获取该页面（${reason}），请检查链接和网络，或更新 yt-dlp。`,
    zh_tw: `yt-dlp 無法取得這個頁面（${reason}），請檢查連結和網路，或更新 yt-dlp。`,
    ja: `yt-dlp でこのページを取得できませんでした（${reason}）。URL と接続を確認するか、yt-dlp を更新してください。`,
  })

export const noMedia = () =>
  new EngineError({
    en: 'There is no video or sound at this address; open the page of the video and copy its address.',
    zh: '该链接中没有视频或音频，请打开视频所在的页面并复制其链接。',
    zh_tw: '這個連結沒有影片或音訊，請開啟影片所在的頁面並複製它的連結。',
    ja: 'この URL には動画も音声もありません。動画のページを開いて、その URL をコピーしてください。',
  })
