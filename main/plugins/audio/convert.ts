import { resolve } from 'node:path'
import { mediaInput } from '../../../base/media-input'
import { ffmpeg, placeFile } from '../../host'

/**
 * Writes a mono file with the given sample rate. The output only appears when it is complete, so it may replace the
 * input.
 */
export function convertToWav(
  input: string,
  output: string,
  sampleRate: number,
  container = 'wav',
  signal?: AbortSignal,
): Promise<void> {
  const format = ['-vn', '-ar', String(sampleRate), '-ac', '1', ...containerArgs(container, sampleRate)]
  return placeFile(resolve(output), (path) =>
    ffmpeg.run([...mediaInput(resolve(input)), ...format, path], signal),
  )
}

export function pcmCodecFor(sampleRate: number): string {
  if (sampleRate >= 96_000) return 'pcm_s32le'
  return sampleRate >= 48_000 ? 'pcm_s24le' : 'pcm_s16le'
}

function containerArgs(container: string, sampleRate: number): string[] {
  switch (container.toLowerCase()) {
    case 'wav':
      return ['-c:a', pcmCodecFor(sampleRate), '-f', 'wav']
    case 'webm':
      return ['-c:a', 'libvorbis', '-f', 'webm'] // The default, Opus, refuses rates such as 22050 Hz.
    case 'm4a':
      return ['-f', 'ipod']
    case 'aac':
      return ['-f', 'adts']
    default:
      return ['-f', container]
  }
}
