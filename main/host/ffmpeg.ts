// Runs the ffmpeg and ffprobe programs that come with the application.
import { once } from 'node:events'
import { resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { CodedError } from '../../base/errors/coded-error'
import { isDiskFull } from '../../base/errors/program-output'
import { mediaInput } from '../../base/media-input'
import type { MediaProbe } from '../../base/plugin/context'
import { runProcess, startProcess } from '../platform'
import { resolveResourcePath } from './paths'

export const ffmpegPath = toolPath('ffmpeg')
export const ffprobePath = toolPath('ffprobe')

export interface EncodingOptions {
  signal?: AbortSignal
  cwd?: string
  /** Written to ffmpeg's standard input, which it reads as "pipe:0". */
  input?: AsyncIterable<Uint8Array>
  /** Called with the number of seconds of the output that are finished. */
  onProgress?(seconds: number): void
}

/**
 * By default the C library of Linux returns the memory of each picture to the system and asks for it again, which takes
 * longer than laying one picture over another.
 */
const MALLOC_ENVIRONMENT = {
  MALLOC_MMAP_THRESHOLD_: String(32 * 1024 * 1024), // the highest that it accepts
  MALLOC_TRIM_THRESHOLD_: String(256 * 1024 * 1024),
}

const MAX_ERROR_OUTPUT_CHARS = 4000
/** When the disk becomes full only at the end of a file, ffmpeg exits with 0 and prints this. */
const UNFINISHED_FILE = /^Error (writing trailer|closing file)/m
const DAMAGED_INPUT = /Invalid data found when processing input|moov atom not found/
const CLOSED_INPUT_CODES = ['EPIPE', 'ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE']

/**
 * The functions throw the program's error output when it fails. Name input files for `run` and `encode` by
 * `mediaInput`.
 */
export const ffmpeg = {
  /** Returns the standard output. */
  run: (args: readonly string[], signal?: AbortSignal): Promise<Buffer> =>
    readOutput(ffmpegPath, ['-v', 'error', ...args], signal),

  /** Like `run`, for long jobs: reports progress, and can stream the input. */
  async encode(args: readonly string[], options: EncodingOptions = {}): Promise<void> {
    const failure = new AbortController()
    const signals = [failure.signal, options.signal].filter((signal) => signal !== undefined)
    const child = startProcess(ffmpegPath, ['-v', 'error', '-nostats', '-progress', 'pipe:1', ...args], {
      cwd: options.cwd,
      env: { ...process.env, ...MALLOC_ENVIRONMENT },
      signal: AbortSignal.any(signals),
    })
    let errorOutput = ''
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errorOutput = (errorOutput + text).slice(-MAX_ERROR_OUTPUT_CHARS)
    })
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      const [microseconds] = [...text.matchAll(/^out_time_us=(\d+)/gm)]
        .map(([, time]) => Number(time))
        .slice(-1)
      if (microseconds !== undefined) options.onProgress?.(microseconds / 1_000_000)
    })
    // ffmpeg closes its input when it has read enough. Any other error comes from the input itself.
    pipeline(options.input ?? [], child.stdin).catch((error) => {
      if (!CLOSED_INPUT_CODES.includes(error.code)) failure.abort(error)
    })
    const [code] = await once(child, 'close')
    options.signal?.throwIfAborted()
    failure.signal.throwIfAborted()
    if (code !== 0 || UNFINISHED_FILE.test(errorOutput)) throw toError(errorOutput, code)
  },

  async probe(path: string): Promise<MediaProbe> {
    const args = ['-v', 'error', '-show_format', '-show_streams', '-of', 'json', ...mediaInput(resolve(path))]
    return JSON.parse(String(await readOutput(ffprobePath, args)))
  },
}

async function readOutput(program: string, args: readonly string[], signal?: AbortSignal): Promise<Buffer> {
  const { code, stdout, stderr } = await runProcess(program, args, { signal })
  if (code !== 0) throw toError(stderr, code)
  return stdout
}

/** A damaged film causes hundreds of lines. The last ones say why ffmpeg gave up. */
function toError(errorOutput: string, code: number | null): Error {
  const lines = errorOutput.replace(/^\s*Last message repeated.*\n|^\[.*? @ 0x\w+\] /gm, '').trim()
  const output = lines.split('\n').slice(-3).join('\n') || `ffmpeg ended with ${code}`
  return new CodedError(errorCodeOf(errorOutput), {}, { message: output, output })
}

function errorCodeOf(errorOutput: string) {
  if (isDiskFull(errorOutput)) return 'diskFull'
  if (/Permission denied|Read-only file system/.test(errorOutput)) return 'targetNotWritable'
  return DAMAGED_INPUT.test(errorOutput) ? 'recordingDamaged' : 'recordingNotProcessed'
}

function toolPath(tool: string): string {
  const name = process.platform === 'darwin' ? tool : `${tool}.exe`
  return resolveResourcePath(
    `../ffmpeg/${name}`,
    `./resources/ffmpeg/${process.platform}/${process.arch}/${name}`,
  )
}
