/*
 * Times the download of a 200 MB film from a local page through the application, beside yt-dlp
 * started directly. The film is made first; then both download it in turn while the pauses of the
 * host are recorded. Only after that is the server told to stall halfway, so that a download is
 * surely still running when it is cancelled.
 */
import { appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { readProcessOutput } from '../../../main/platform'
import { startFileServer } from '../../plugins/file-server'
import type { RunningApp } from '../../running-app'
import { type Figure, median, timed } from '../figure'
import { cancelTime, standstillDuring } from './job-figures'

const VIDEO_BYTES = 200_000_000
const ROUNDS = 3

export async function measureDownload(app: RunningApp, folder: string): Promise<Figure[]> {
  await writeVideo(join(folder, 'film.mp4'))
  writeFileSync(join(folder, 'film.html'), '<title>Film</title><video src="film.mp4"></video>')
  const site = await startFileServer(folder)
  const url = `${site.url}/film.html`
  // Turns a failed reply into an error, because cancelTime looks for "Cancelled" in the text of a
  // rejection.
  async function ours(uuid?: string) {
    const reply = await app.page.evaluate((request) => SIVU.plugin.ytdlpDownloadVideo(request), { url, uuid })
    if (!reply.success) throw new Error(String(reply.error))
  }
  const bare = () =>
    readProcessOutput('yt-dlp', ['--ignore-config', '-q', '--force-overwrites', '-P', folder, '--', url])

  try {
    const [oursMs, bareMs]: [number[], number[]] = [[], []]
    const standstill = await standstillDuring(app, 'download', async () => {
      for (let round = 0; round < ROUNDS; round++) {
        oursMs.push(await timed(ours))
        bareMs.push(await timed(bare))
      }
    })
    const speed: Figure = {
      what: '200 MB from a loopback page',
      value: median(oursMs) / 1000,
      unit: 's',
      bare: { what: 'yt-dlp alone', value: median(bareMs) / 1000 },
      ratioLimit: 1.3,
    }
    // Affects later requests for the film, so it has to stay behind the timed rounds.
    site.script('/film.mp4', { stallAfter: VIDEO_BYTES / 2 })
    return [speed, standstill, await cancelTime(app, 'Ytdlp', ours)]
  } finally {
    site.stop()
  }
}

/** A second of video, filled up with a box that players skip. */
async function writeVideo(path: string) {
  await readProcessOutput('ffmpeg', ['-f', 'lavfi', '-i', 'testsrc=d=1', path])
  const filler = Buffer.alloc(VIDEO_BYTES)
  // An MP4 box starts with its size in four big-endian bytes, header included, and then its type.
  // The whole buffer is thus one box.
  filler.writeUInt32BE(VIDEO_BYTES)
  filler.write('free', 4)
  appendFileSync(path, filler)
}
