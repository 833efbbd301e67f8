/*
 * Runs ffmpeg over the film and its subtitle drawing with one encoder profile after the other,
 * until an attempt succeeds. `encodeFilm` holds the loop and picks the failure to report, while
 * `encodeOnce` builds the arguments of one attempt. The attempts write to the same target with
 * `-y`, so a later one overwrites what a failed one left there.
 */
import { mediaInput } from '../../../base/media-input'
import { appLogger, ffmpeg } from '../../host'
import type { Picture } from '../probe'
import type { EncoderProfile } from './encoding-plan'
import type { SubtitleDrawing } from './subtitle-drawing'

export interface FilmEncoding {
  source: string
  target: string
  picture: Picture
  drawing: SubtitleDrawing
  /** Tried one after the other. */
  profiles: EncoderProfile[]
  audioOptions: string[]
  signal: AbortSignal
  onStart(): void
  /** Called with the number of seconds of the film that are finished. */
  onProgress(seconds: number): void
}

export async function encodeFilm(encoding: FilmEncoding): Promise<void> {
  const failures: { profile: EncoderProfile; error: unknown }[] = []
  for (const profile of encoding.profiles) {
    try {
      encoding.onStart()
      // Without `await` a rejection would leave the function past the `catch`, and no further
      // profile would be tried.
      return await encodeOnce(encoding, profile)
    } catch (error) {
      // After a cancellation the loop ends here instead of starting the next profile.
      encoding.signal.throwIfAborted()
      appLogger.warn(`Subtitle export profile failed: ${profile.id}`, error)
      failures.push({ profile, error })
    }
  }
  // An encoder without its hardware only reports that. The software encoder reports problems with the film or the disk.
  const relevant = failures.find(({ profile }) => profile.videoCodec === 'libx264') ?? failures.at(-1)
  // An empty list of profiles would throw undefined, so callers must pass at least one.
  throw relevant?.error
}

function encodeOnce(encoding: FilmEncoding, { videoCodec, outputOptions }: EncoderProfile): Promise<void> {
  const { source, target, picture, drawing, audioOptions, signal, onProgress } = encoding
  // The subtitles are laid out for the size in `picture`, so the film gets that size and square
  // pixels before they are drawn.
  const film = `[0:${picture.streamIndex}]scale=${picture.width}:${picture.height},setsar=1[film]`
  return ffmpeg.encode(
    [
      ...[...mediaInput(source), ...drawing.inputOptions],
      ...['-filter_complex', `${film};${drawing.filter}`],
      ...['-map', '[video]', '-c:v', videoCodec, ...outputOptions, '-pix_fmt', 'yuv420p'],
      ...['-map', '0:a?', ...audioOptions],
      ...['-movflags', '+faststart', '-f', 'mp4', '-y', target],
    ],
    { signal, onProgress, cwd: drawing.cwd, input: drawing.openInput?.() },
  )
}
