import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { isEqual } from 'es-toolkit'
import { JobLimit } from '../../../base/job-limit'
import { appLogger, ensureFolder, ffmpeg, getAppPaths } from '../../host'
import { copyFileWithProgress } from '../../library'
import { convertToWav, pcmCodecFor } from './convert'
import { type AudioFormat, probeAudioFormat } from './probe'

/** Every conversion and every probe starts a process. */
const MAX_PARALLEL_PROGRAMS = 4
const SAMPLE_RATE = 16_000

interface Segment {
  path: string
  /** Undefined when the file can't be probed. */
  format: AudioFormat | undefined
}

/** Joins the files in order and returns the output path. Its extension decides the format. */
export async function mergeAudioSegments(
  paths: readonly string[],
  output: string,
  signal?: AbortSignal,
): Promise<string> {
  const workFolder = await createWorkFolder()
  try {
    const segments = await probeSegments(paths, signal)
    const files = canJoinUnchanged(segments)
      ? segments.map(({ path }) => path)
      : await convertSegments(segments, workFolder, signal)
    const list = join(workFolder, 'list.txt')
    await writeFile(list, files.map(listLine).join('\n'))
    const merged = join(workFolder, `merged${extname(output)}`)
    await ffmpeg.run(['-f', 'concat', '-safe', '0', '-i', list, merged], signal)
    await copyFileWithProgress(merged, output, { overwrite: true })
    return output
  } catch (error) {
    appLogger.error('Error merging audio:', error)
    throw error
  } finally {
    await rm(workFolder, { recursive: true, force: true }).catch((error) =>
      appLogger.warn('清理临时文件失败:', error),
    )
  }
}

async function createWorkFolder(): Promise<string> {
  const parent = join(getAppPaths().temp.path, 'ffmpeg')
  await ensureFolder(parent)
  return mkdtemp(join(parent, 'merge-'))
}

function probeSegments(paths: readonly string[], signal?: AbortSignal): Promise<Segment[]> {
  const limit = new JobLimit(MAX_PARALLEL_PROGRAMS)
  const probe = async (path: string): Promise<Segment> => {
    const format = await probeAudioFormat(path).catch((error) => {
      appLogger.warn(`无法获取文件 ${path} 的采样率:`, error)
      return undefined
    })
    return { path, format }
  }
  return Promise.all(paths.map((path) => limit.run(() => probe(resolve(path)), signal)))
}

/**
 * ffmpeg decodes all listed files in the format of the first one, and reports success even when others become garbled
 * or are skipped.
 */
function canJoinUnchanged(segments: Segment[]): boolean {
  const first = segments[0]?.format
  if (!segments.some(({ format }) => format)) return segments.every(fitsOnOneLine)
  return first?.sampleRate === SAMPLE_RATE && segments.every((segment) => isListableAs(segment, first))
}

const isListableAs = (segment: Segment, format: AudioFormat) =>
  fitsOnOneLine(segment) && isEqual(segment.format, format)

/** A path with a line break can't be written into ffmpeg's list file, which has no escape for it. */
const fitsOnOneLine = ({ path }: Segment) => !/[\r\n]/.test(path)

async function convertSegments(segments: Segment[], folder: string, signal?: AbortSignal): Promise<string[]> {
  appLogger.info(`检测到采样率不一致，正在统一转换为 ${SAMPLE_RATE}Hz`)
  const target: AudioFormat = { sampleRate: SAMPLE_RATE, channels: 1, codec: pcmCodecFor(SAMPLE_RATE) }
  const limit = new JobLimit(MAX_PARALLEL_PROGRAMS)
  const failed = new AbortController()
  const stop = signal ? AbortSignal.any([signal, failed.signal]) : failed.signal
  const convert = async (segment: Segment, index: number) => {
    if (isListableAs(segment, target)) return segment.path
    const converted = join(folder, `temp_audio_${index}_${Date.now()}.wav`)
    await convertToWav(segment.path, converted, SAMPLE_RATE, 'wav', stop)
    return converted
  }
  const conversions = segments.map((segment, index) => limit.run(() => convert(segment, index), stop))
  try {
    return await Promise.all(conversions)
  } catch (error) {
    failed.abort()
    // The caller deletes the folder, so all conversions must have ended.
    await Promise.allSettled(conversions)
    throw error
  }
}

const listLine = (path: string) => `file '${path.replaceAll("'", "'\\''")}'`
