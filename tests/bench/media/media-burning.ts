// Burning subtitles into a minute of film, beside encoding it without any.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { MediaExportPayload, VideoSubtitleExportResult } from '../../../bridge/media-export'
import { makeRecording } from '../../media/make-recording'
import { commandLineOf, descendantsOf, ownMemoryOf } from '../../processes'
import { RunningApp } from '../../running-app'
import { type Figure, ratio, timed } from '../figure'

const SECONDS = 60
const CUE_SECONDS = 3
const MAX_CANCEL_MS = 500
const MAX_REQUEST_MS = 100
const MAX_HOST_MB = 300
const SAMPLE_INTERVAL_MS = 200

/** The options with which the application encodes without a graphics card. */
const ENCODING =
  '-c:v libx264 -preset faster -crf 22 -pix_fmt yuv420p -c:a copy -movflags +faststart -f mp4 -y'.split(' ')

/**
 * The cues follow each other with a gap of 0.2 s: cue 1 runs from 3 to 5.8 s. Twenty of them fill
 * the film; 3,600 reach to 10,800 s, so all but the first twenty lie beyond its end.
 */
const cues = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    start: index * CUE_SECONDS,
    end: (index + 1) * CUE_SECONDS - 0.2,
    text: `Number ${index}: each beam runs to its own mirror.\n第${index}束光射向镜子，再沿原路返回。`,
  }))

export async function measureMediaBurning(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'media-burning-'))
  const film = join(userData, 'film.mp4')
  const target = join(userData, 'burned.mp4')
  writeFileSync(film, makeRecording({ seconds: SECONDS, size: '1280x720' }))
  const payload = (count: number, animationPreset: 'none' | 'pop' = 'none'): MediaExportPayload => ({
    src: film,
    isAudio: false,
    durationInSeconds: SECONDS,
    subtitleMode: 'bilingual',
    transcriptItems: cues(count),
    subtitleStyle: { animationPreset },
  })
  const env = { SIVU_BUILTIN_PLUGINS: join(userData, 'none') }
  const app = new RunningApp('dist', userData, { env, dialogs: Array(7).fill(target) })
  await app.open()
  try {
    const host = app.host.pid as number
    const burn = (film: MediaExportPayload) => burnWatched(app.page, host, film)
    // The yardstick encodes the same film without subtitles. The call blocks until ffmpeg exits,
    // so nothing else of this benchmark runs beside it.
    const bare = await timed(
      async () => void execFileSync('ffmpeg', ['-v', 'error', '-i', film, ...ENCODING, target]),
    )
    const few = SECONDS / CUE_SECONDS
    // The order matters: these two exports have the same payload, so only the second can profit
    // from what the first left behind. An earlier export of the same cues would spoil the uncached
    // time.
    const uncached = await burn(payload(few))
    const cached = await burn(payload(few))
    const moving = await burn(payload(few, 'pop'))
    const many = await burn(payload(3600))
    const encoding = 'the same film without subtitles'
    return [
      ratio('Burning 60 s, cards not cached', uncached.ms, 2.5, encoding, bare),
      ratio('Burning 60 s, cards cached', cached.ms, 1.7, encoding, bare),
      ratio('Burning 60 s with motion', moving.ms, 2.3, encoding, bare),
      ratio('Burning 60 s of 3,600 cues', many.ms, 1.3, 'with 20 cues', uncached.ms),
      {
        what: "ffmpeg's memory with 3,600 cues",
        value: many.ffmpegMb,
        unit: 'MB',
        ratioLimit: 1.3,
        bare: { what: 'with 20 cues', value: cached.ffmpegMb },
      },
      {
        what: 'More memory of the host meanwhile',
        value: many.hostMb,
        unit: 'MB',
        limit: MAX_HOST_MB,
        bare: { what: 'with 20 cues', value: cached.hostMb },
      },
      {
        what: 'Slowest other request meanwhile',
        value: many.requestMs,
        unit: 'ms',
        limit: MAX_REQUEST_MS,
        bare: { what: 'with 20 cues', value: cached.requestMs },
      },
      await measureCancel(app.page, payload(few), 'its cards are laid out', 0),
      await measureCancel(app.page, payload(few), 'ffmpeg runs', 2000),
    ]
  } finally {
    await app.stop()
  }
}

/** Returns the time of the export, the peak memory of ffmpeg and the host, and the slowest other request meanwhile. */
async function burnWatched(page: Page, host: number, film: MediaExportPayload) {
  // The host already holds memory before the export, so only the growth above this value is
  // reported.
  const hostBefore = ownMemoryOf(host)
  let [ffmpegMb, hostMb] = [0, 0]
  // Peaks are sampled five times a second, so a shorter spike can be missed. While no ffmpeg runs,
  // the sample counts as 0 and leaves the maximum as it is.
  const sampling = setInterval(() => {
    const ffmpeg = descendantsOf(host).find((id) => /ffmpeg/.test(commandLineOf(id)))
    ffmpegMb = Math.max(ffmpegMb, ffmpeg ? ownMemoryOf(ffmpeg) : 0)
    hostMb = Math.max(hostMb, ownMemoryOf(host) - hostBefore)
  }, SAMPLE_INTERVAL_MS)
  try {
    const { ms, requestMs, result } = await page.evaluate(async (film) => {
      // The export and the small requests run side by side in the window: the loop goes on until
      // the answer of the export sets `result`. The callback narrows nothing for the loop, which
      // simply sees the variable change between two awaits.
      const started = performance.now()
      let result: VideoSubtitleExportResult | undefined
      const exporting = SIVU.file
        .exportVideoWithSubtitles(film, { mode: 'fast' }, 'burning')
        .then((answer) => {
          result = answer
        })
      let requestMs = 0
      while (!result) {
        const asked = performance.now()
        await SIVU.file.getTempDir()
        // Requests go out one at a time with a pause of 20 ms, so this is the delay of a single
        // request and not of a queue of them.
        requestMs = Math.max(requestMs, performance.now() - asked)
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
      await exporting
      return { ms: performance.now() - started, requestMs, result }
    }, film)
    // A failed export must not pass for a fast one, so it ends the benchmark.
    if (!result.success) throw new Error(result.error)
    return { ms, requestMs, ffmpegMb, hostMb }
  } finally {
    // Without this the timer would go on sampling after an error and keep the process alive.
    clearInterval(sampling)
  }
}

/**
 * Starts an export, waits `afterMs` and cancels it under the same name. The value is the time from
 * the accepted cancellation until the promise of the export settles.
 */
async function measureCancel(
  page: Page,
  film: MediaExportPayload,
  when: string,
  afterMs: number,
): Promise<Figure> {
  const value = await page.evaluate(
    async ([film, afterMs]) => {
      const exporting = SIVU.file.exportVideoWithSubtitles(film, { mode: 'fast' }, 'cancelled')
      await new Promise((resolve) => setTimeout(resolve, afterMs))
      let cancelledAt = performance.now()
      // As long as the answer is falsy, the request is repeated and the clock restarted. If two
      // requests are refused and the third is accepted, only the time since just before the third
      // counts.
      while (!(await SIVU.file.cancelVideoWithSubtitlesExport('cancelled'))) cancelledAt = performance.now()
      await exporting
      return performance.now() - cancelledAt
    },
    [film, afterMs] as const,
  )
  // A single trivial request, made once the export has ended, shows how much of the value is the
  // mere round trip.
  const bare = await page.evaluate(async () => {
    const asked = performance.now()
    await SIVU.file.getTempDir()
    return performance.now() - asked
  })
  return {
    what: `Cancel while ${when}`,
    value,
    unit: 'ms',
    limit: MAX_CANCEL_MS,
    bare: { what: 'any request', value: bare },
  }
}
