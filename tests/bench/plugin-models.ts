// The download of a large speech model, beside a plain `http.get` piped to a file. Reads Linux's own memory figures.
import { randomBytes } from 'node:crypto'
import { appendFileSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { readProcessOutput } from '../../main/platform'
import { type FileServer, startFileServer } from '../plugins/file-server'
import { residentMemoryOf } from '../processes'
import { RunningApp } from '../running-app'
import { type Figure, median, timed } from './figure'
import { heartbeat, longestStandstill, startIdleProcess } from './standstill'

const RUNS = 3
const MODEL = 'large.bin'
const MODEL_MB = 1024
const SETTLING_MS = 2000

export async function measureModelDownload(folder: string): Promise<Figure[]> {
  const served = mkdtempSync(join(folder, 'models-'))
  // Writes the same random megabyte 1,024 times, so the 1 GB file never has to be held in the
  // memory of this process.
  const megabyte = randomBytes(1024 * 1024)
  for (let written = 0; written < MODEL_MB; written++) appendFileSync(join(served, MODEL), megabyte)
  const server = await startFileServer(served)
  const app = new RunningApp('dist', mkdtempSync(join(folder, 'model-user-')), {
    env: { NODE_OPTIONS: heartbeat },
  })
  const idle = await startIdleProcess()
  try {
    await app.open()
    // A first start unpacks the built-in plugins after "ready"; that is not the download's work.
    await app.page.evaluate(() => SIVU.plugin.getLocalPluginList())
    await wait(SETTLING_MS)
    // The order matters here: the baseline is read once the start has settled, then the peak is
    // reset, so the peak read later belongs to the downloads and not to the unpacking of plugins.
    const memoryBefore = residentMemoryOf(Number(app.host.pid))
    writeFileSync(`/proc/${app.host.pid}/clear_refs`, '5') // Resets the peak.
    // These results are dropped. Asking now keeps standstills from the start of the application
    // apart from those read after the downloads.
    await Promise.all([app.host, idle].map(longestStandstill))
    const [ours, plain] = await timeDownloads(app, `${server.url}/${MODEL}`, join(served, 'plain'))
    const [standstill = 0, idleStandstill = 0] = await Promise.all([app.host, idle].map(longestStandstill))
    const memoryPeak = residentMemoryOf(Number(app.host.pid), 'peak')
    // The elements are evaluated in order, so the cancelled download runs after the peak and the
    // standstills were read and can't change them.
    return [
      {
        what: 'Download of a 1 GB model',
        value: ours,
        unit: 'ms',
        bare: { what: 'http.get to a file', value: plain },
        ratioLimit: 1.3,
      },
      {
        what: 'Peak memory of the host meanwhile',
        value: memoryPeak,
        unit: 'MB',
        limit: Math.round(memoryBefore + 100),
        bare: { what: 'before', value: memoryBefore },
      },
      {
        what: 'Longest standstill meanwhile',
        value: standstill,
        unit: 'ms',
        limit: 50,
        bare: { what: 'an idle Node.js', value: idleStandstill },
      },
      await measureCancel(app, server),
    ]
  } finally {
    idle.kill()
    server.stop()
    await app.stop()
    rmSync(served, { recursive: true })
  }
}

/**
 * Returns the medians as ours, then plain. The two kinds take turns, so a slow spell of the
 * machine is likely to touch both. Each copy is deleted after its run, so at most one of them lies
 * on the disk beside the served file.
 */
async function timeDownloads(app: RunningApp, url: string, plainPath: string): Promise<[number, number]> {
  const ours: number[] = []
  const plain: number[] = []
  const modelPath = join(app.userData, 'models/whisper', MODEL)
  for (let run = 0; run < RUNS; run++) {
    plain.push(await timePlainDownload(url, plainPath))
    rmSync(plainPath)
    ours.push(await timed(() => downloadInApp(app, url)))
    // A download that was cut short would look fast. The size has to be exactly 1,024 × 1,024 ×
    // 1,024 = 1,073,741,824 bytes; the content isn't compared.
    if (statSync(modelPath).size !== MODEL_MB * 1024 * 1024) throw new Error('The model is incomplete')
    rmSync(modelPath)
  }
  return [median(ours), median(plain)]
}

/**
 * With `-e`, Node.js offers `http` and `fs` as globals and has no script path in `argv`, so the
 * arguments start at index 1. `pipe` returns the file stream, so the time is printed once the file
 * is closed, not when the last byte arrives.
 */
const PLAIN_DOWNLOAD = `
  const [url, path] = process.argv.slice(1)
  const start = performance.now()
  http.get(url, (body) => body.pipe(fs.createWriteStream(path)).on('close', () => console.log(String(performance.now() - start))))`

/** Downloads in another process, as the host does, because this one is busy serving the file. Its start isn't counted. */
const timePlainDownload = async (url: string, path: string) =>
  Number(await readProcessOutput(process.execPath, ['-e', PLAIN_DOWNLOAD, url, path]))

const downloadInApp = ({ page }: RunningApp, downloadLink: string) =>
  page.evaluate(
    (model) =>
      new Promise<void>((resolve, reject) => {
        // Listens before the download is requested, so that even a very quick end is noticed.
        SIVU.handleMessage((_event, { type }) => {
          if (type === 'model-download:completed') resolve()
          if (type === 'model-download:failed') reject(new Error('The download failed'))
        }, 'bench')
        // The reply comes at the start of a download, as `measureCancel` shows by using its task
        // id, so the promise is settled by the messages instead.
        void SIVU.plugin.downloadWhisperModel(model)
      }),
    { value: MODEL, downloadLink },
  )

async function measureCancel({ page }: RunningApp, server: FileServer): Promise<Figure> {
  server.script(`/${MODEL}`, { stallAfter: 1024 * 1024 })
  const earlierRequests = server.requests.length
  const model = { value: MODEL, downloadLink: `${server.url}/${MODEL}` }
  const started = await page.evaluate((entry) => SIVU.plugin.downloadWhisperModel(entry), model)
  if (!started.success) throw new Error(started.error.message)
  // Without this wait, the last request could still be one of the finished downloads, whose
  // connection is closed, and the cancel would seem to take no time.
  while (server.requests.length === earlierRequests) await wait(1)
  const value = await timed(async () => {
    await page.evaluate(([id, name]) => void SIVU.plugin.cancelWhisperModelDownload(id, name), [
      started.taskId,
      MODEL,
    ] as const)
    while (server.requests.at(-1)?.isOpen) await wait(1)
  })
  // The cancel is sent through the page as well, so this shows how much of its time is the mere
  // way there and back.
  const roundTrip = await timed(() => page.evaluate(() => SIVU.app.getCurrentVersion()))
  return {
    what: 'A cancel closes its connection',
    value,
    unit: 'ms',
    limit: 200,
    bare: { what: 'an empty request', value: roundTrip },
  }
}
