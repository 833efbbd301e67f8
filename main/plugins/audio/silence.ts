import { ffmpeg } from '../../host'

/** The format is chosen by the path's extension. */
export const writeSilence = (path: string, seconds: number) =>
  ffmpeg.run(['-f', 'lavfi', '-i', 'anullsrc=r=16000:cl=mono', '-t', String(seconds), '-y', path])
