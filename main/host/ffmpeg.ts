// Runs the ffmpeg and ffprobe programs that come with the application.
import { resolve } from 'node:path'
import type { MediaProbe } from '../../base/plugin/context'
import { readProcessOutput } from '../platform'
import { resolveResourcePath } from './paths'

export const ffmpegPath = toolPath('ffmpeg')
export const ffprobePath = toolPath('ffprobe')

/** Both functions throw the program's error output when it fails. */
export const ffmpeg = {
  /** Returns the standard output. */
  run: (args: readonly string[], signal?: AbortSignal): Promise<Buffer> =>
    readProcessOutput(ffmpegPath, ['-v', 'error', ...args], { signal }),

  async probe(path: string): Promise<MediaProbe> {
    const args = ['-v', 'error', '-show_format', '-show_streams', '-of', 'json', resolve(path)]
    return JSON.parse(String(await readProcessOutput(ffprobePath, args)))
  },
}

function toolPath(tool: string): string {
  const name = process.platform === 'darwin' ? tool : `${tool}.exe`
  return resolveResourcePath(
    `../ffmpeg/${name}`,
    `./resources/ffmpeg/${process.platform}/${process.arch}/${name}`,
  )
}
