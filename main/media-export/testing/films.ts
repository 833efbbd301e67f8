// Makes films for tests, and finds the subtitles in exported ones.
import { ffmpeg } from '../../host'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Makes a grey film with a tone, unless the arguments change that. */
export const makeFilm = (path: string, ...args: string[]) =>
  ffmpeg.run([
    ...['-f', 'lavfi', '-i', 'color=gray:size=320x180:rate=25:duration=2'],
    ...['-f', 'lavfi', '-i', 'sine=duration=2', ...args, '-y', path],
  ])

/** Returns the box around everything red in the picture at the given time. */
export async function findRedBox(path: string, seconds: number): Promise<Box | undefined> {
  const { streams } = await ffmpeg.probe(path)
  const { width = 0, height = 0 } = streams.find(({ codec_type }) => codec_type === 'video') ?? {}
  const pixels = await ffmpeg.run([
    ...['-ss', String(seconds), '-i', path, '-frames:v', '1'],
    ...['-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'],
  ])
  const box = { left: width, top: height, right: 0, bottom: 0 }
  for (let index = 0; index < width * height; index++) {
    const [red = 0, green = 0] = pixels.subarray(3 * index, 3 * index + 2)
    if (red < 180 || green > 90) continue
    const [x, y] = [index % width, Math.floor(index / width)]
    box.left = Math.min(box.left, x)
    box.right = Math.max(box.right, x + 1)
    box.top = Math.min(box.top, y)
    box.bottom = Math.max(box.bottom, y + 1)
  }
  return box.right ? box : undefined
}
