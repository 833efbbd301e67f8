import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { isEqual } from 'es-toolkit'
import { JobLimit } from '../../../base/job-limit'
import { appLogger, ensureFolder, ffmpeg, getAppPaths } from '../../host'
import { copyFileWithProgress } from '../../library'
import { convertToWav, pcmCodecFor } from './convert'
import { type AudioFormat, probeAudioFormat } from './probe'

const MAX_PARALLEL_PROBES = 4

interface Segment {
  path: string
  /** Undefined when the file can't be probed. */
  format: AudioFormat | undefined
}

/** Joins the files in order and returns the output path, whose extension decides the format. */
export async function mergeAudioSegments(
  paths: readonly string[],
  output: string,
  sampleRate = 16_000,
): Promise<string> {
  const workFolder = await createWorkFolder()
  try {
    const segments = await probeSegments(paths)
    const files = canJoinUnchanged(segments, sampleRate)
      ? segments.map(({ path }) => path)
      : await convertSegments(segments, sampleRate, workFolder)
    const list = join(workFolder, 'list.txt')
    await writeFile(list, files.map(listLine).join('\n'))
    const merged = join(workFolder, `merged${extname(output)}`)
    await ffmpeg.run(['-f', 'concat', '-safe', '0', '-i', list, merged])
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

function probeSegments(paths: readonly string[]): Promise<Segment[]> {
  const limit = new JobLimit(MAX_PARALLEL_PROBES)
  const probe = async (path: string): Promise<Segment> => {
    const format = await probeAudioFormat(path).catch((error) => {
      appLogger.warn(`无法获取文件 ${path} 的采样率:`, error)
      return undefined
    })
    return { path, format }
  }
  return Promise.all(paths.map((path) => limit.run(() => probe(resolve(path)))))
}

/** ffmpeg decodes every listed file in the first one's format, and reports success when that garbles or skips some. */
function canJoinUnchanged(segments: Segment[], sampleRate: number): boolean {
  const first = segments[0]?.format
  if (!segments.some(({ format }) => format)) return segments.every(fitsOnOneLine)
  return first?.sampleRate === sampleRate && segments.every((segment) => isListableAs(segment, first))
}

const isListableAs = (segment: Segment, format: AudioFormat) =>
  fitsOnOneLine(segment) && isEqual(segment.format, format)

/** The list file has no escape for a line break. */
const fitsOnOneLine = ({ path }: Segment) => !/[\r\n]/.test(path)

async function convertSegments(segments: Segment[], sampleRate: number, folder: string): Promise<string[]> {
  appLogger.info(`检测到采样率不一致，正在统一转换为 ${sampleRate}Hz`)
  const target: AudioFormat = { sampleRate, channels: 1, codec: pcmCodecFor(sampleRate) }
  const files: string[] = []
  for (const [index, segment] of segments.entries()) {
    if (isListableAs(segment, target)) {
      files.push(segment.path)
      continue
    }
    const converted = join(folder, `temp_audio_${index}_${Date.now()}.wav`)
    await convertToWav(segment.path, converted, sampleRate)
    files.push(converted)
  }
  return files
}

const listLine = (path: string) => `file '${path.replaceAll("'", "'\\''")}'`
