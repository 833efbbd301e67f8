// The two ways in which ffmpeg draws subtitles into a film.
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import type { MediaSubtitleRenderProps } from '../../../base/subtitles/types'
import { createUuid, ensureFolder, getAppPaths } from '../../host'
import type { HiddenPages } from '../../platform'
import { drawCardTrack, findBand } from '../cards/card-track'
import { PICTURE_STREAM_OPTIONS } from '../cards/picture-stream'
import { SubtitleCards } from '../cards/subtitle-cards'
import type { Picture } from '../probe'
import { buildAssScript } from '../subtitle-files/ass-script'

export interface SubtitleDrawing {
  /** Options of ffmpeg's second input, if there is one. */
  inputOptions: string[]
  /** From "[film]" to "[video]". */
  filter: string
  /** The folder of the files that the filter names. A whole path can't be quoted safely in a filter. */
  cwd?: string
  /** Returns the second input from its beginning, for each attempt to encode the film. */
  openInput?(): AsyncIterable<Uint8Array>
  dispose(): Promise<void>
}

const MAX_TRACK_FPS = 60

/** Draws the subtitles as the player shows them. */
export async function drawWithCards(
  hiddenPages: HiddenPages,
  props: MediaSubtitleRenderProps,
  picture: Picture,
  signal: AbortSignal,
): Promise<SubtitleDrawing> {
  const cards = await SubtitleCards.open(hiddenPages, props, picture, signal)
  if (!cards.all.length) {
    cards.dispose()
    throw new CodedError('noSubtitlesDrawn', {})
  }
  const band = findBand(cards.all, props.subtitleStyle, picture)
  const framesPerSecond = Math.min(MAX_TRACK_FPS, picture.framesPerSecond)
  return {
    inputOptions: [...PICTURE_STREAM_OPTIONS, '-i', 'pipe:0'],
    // The track is longer than the film. `shortest` ends the picture with the film, and doesn't affect the sound.
    filter: `[film][1:v]overlay=${band.x}:${band.y}:shortest=1[video]`,
    openInput: () => drawCardTrack(cards, props, picture, band, framesPerSecond),
    dispose: async () => cards.dispose(),
  }
}

/** Draws the subtitles without the player's box and glow. */
export async function drawWithAss(
  props: MediaSubtitleRenderProps,
  { width, height }: Picture,
): Promise<SubtitleDrawing> {
  const folder = join(getAppPaths().temp.path, 'media-subtitle-export')
  const name = `${createUuid()}.ass`
  await ensureFolder(folder)
  await writeFile(join(folder, name), buildAssScript({ ...props, width, height }))
  return {
    inputOptions: [],
    filter: `[film]ass=${name}[video]`,
    cwd: folder,
    dispose: () => rm(join(folder, name), { force: true }),
  }
}
