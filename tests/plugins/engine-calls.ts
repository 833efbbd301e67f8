// Calls the built-in engines as the window does, for journeys and benchmarks.
import { messageOf } from '../../base/values'
import type { TTSGenerateRequest } from '../../bridge/plugins'
import { commandLineOf, descendantsOf } from '../processes'
import type { RunningApp } from '../running-app'

/** Returns the operation's result, and throws its error. */
export async function callEngine<T>(
  { page }: RunningApp,
  pluginId: string,
  operation: string,
  options = {},
): Promise<T> {
  const reply = await page.evaluate((call) => SIVU.plugin.exec(...call), [
    pluginId,
    operation,
    options,
  ] as const)
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data as T
}

/** Returns the audio's path. */
export async function speak(
  { page }: RunningApp,
  pluginId: string,
  request: TTSGenerateRequest,
): Promise<string> {
  const reply = await page.evaluate((call) => SIVU.plugin.ttsGenerate(...call), [pluginId, request] as const)
  if (!reply.success) throw new Error(reply.error)
  return reply.data
}

/** Downloads a page's video as a link task does, and returns its path. */
export async function downloadMedia({ page }: RunningApp, url: string, uuid?: string): Promise<string> {
  const info = await page.evaluate((link) => SIVU.plugin.getYtdlpDownloadInfo(link), url)
  if (!info.success) throw new Error(info.error.message)
  const reply = await page.evaluate((request) => SIVU.plugin.ytdlpDownloadVideo(request), {
    ...info.data,
    uuid,
  })
  if (!reply.success) throw new Error(messageOf(reply.error))
  return reply.data.path
}

/** Returns the processes of running jobs. The host also starts the browser, and a shell that watches the others. */
export const jobProcesses = ({ host }: RunningApp): number[] =>
  descendantsOf(Number(host.pid)).filter((id) =>
    /\.child\.js|ffmpeg|ffprobe|flite|espeak|pocketsphinx|yt-dlp|RapidOcr/.test(commandLineOf(id)),
  )
