// Jobs that plugins do for the window, and their cancelling.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, test } from 'vitest'
import type { PushMessage } from '../../bridge/records'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { installProbe } from '../plugins/pack-probe'
import { isRunning } from '../processes'
import type { RunningApp } from '../running-app'

/**
 * The path begins with a slash but is counted from the library folder, as are the results that are
 * marked with isAbsPath: false.
 */
const fileData = { fileId: 'paper', path: '/pdf/paper/paper.pdf', workspaceId: 'bench' }

/** Starts a job of each kind, whose id is its name. */
const runJobs = ({ page }: RunningApp) =>
  page.evaluate(async (fileData) => {
    const { plugin } = SIVU
    // All five jobs run side by side. A cancelled parse rejects, while the other calls answer with
    // success: false. Its catch turns the error into a string, so that Promise.all doesn't reject
    // and lose the other four results.
    const [text, document, parse, speech, video] = await Promise.all([
      plugin.translate(
        'Probe',
        { inputs: [{ text: 'hello' }], targetLanguage: 'ja', signalId: 'text' },
        { isStream: true },
      ),
      plugin.pluginTranslate('Probe', { fileData, translateId: 'ja-probe', signalId: 'document' }),
      plugin
        .localParsePdf('Probe', { fileData, config: { signalId: 'parse' } })
        .catch((error) => error.message),
      plugin.ttsGenerate('Probe', {
        text: 'Hello',
        fileFormat: 'mp3',
        sampleRate: '16000',
        signalId: 'speech',
      }),
      plugin.ytdlpDownloadVideo({ url: 'example.test/film', localFilename: '../A: film', uuid: 'video' }),
    ])
    return { text, document, parse, speech, video }
  }, fileData)

/**
 * The same section goes to both plugins, because the video job belongs to Ytdlp and the others to
 * Probe.
 */
const configure = ({ page }: RunningApp, settings: object) =>
  page.evaluate((section) => SIVU.plugin.setPluginsConfig({ Probe: section, Ytdlp: section }), settings)

/**
 * The exposed function carries each message from the page to this process, so the returned array
 * keeps growing after the return. Playwright refuses to expose the same name twice on a page, so
 * call this once for each page.
 */
async function recordPushes({ page }: RunningApp): Promise<PushMessage[]> {
  const pushes: PushMessage[] = []
  await page.exposeFunction('recordPush', (push: PushMessage) => pushes.push(push))
  await page.evaluate(() =>
    SIVU.handleMessage((_event, push) => Reflect.get(window, 'recordPush')(push), 'journey'),
  )
  return pushes
}

test('plugins translate, parse, speak and download, can be cancelled, and leave no child process', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  // The probe is installed under both ids before the start, so it also stands in for the plugin
  // behind the ytdlp calls.
  for (const pluginId of ['Probe', 'Ytdlp']) installProbe(userData, { pluginId })
  const app = await startApp({ userData, documents: [fixturePdf('paper')] })
  const inLibrary = (path: string) => join(userData, 'Sivu.library', path)

  const done = await runJobs(app)
  // The requested name '../A: film' must end as '-A- film.mp4' in the folder named after the job's
  // uuid. The slash and the colon are replaced, so the name can't lead to another folder.
  const video = join(userData, 'temp/ytdlp/video/-A- film.mp4')
  expect(done).toMatchObject({
    text: { success: true, data: ['HELLO'] },
    document: { success: true, data: { dual: '/pdf/paper/ja-probe/dual.pdf', isAbsPath: false } },
    parse: { success: true, data: { mdPath: '/pdf/paper/extracted/full.md', isAbsPath: false } },
    speech: { success: true },
    video: { success: true, data: { path: video } },
  })
  const spoken = done.speech.success ? done.speech.data : ''
  // The clip is joined to itself. The apostrophe in the file name would end a quoted path early if
  // it were not escaped.
  const joined = await app.page.evaluate(
    (path) => SIVU.plugin.ttsParagraphSynthesis([path, path], { fileName: "Ann's talk", fileFormat: 'wav' }),
    spoken,
  )
  // With csv=p=0 ffprobe prints bare values, such as 16000,2.04. Rounding the seconds allows for
  // the small padding that audio formats add.
  const probeArgs = ['-v', 'error', '-show_entries', 'stream=sample_rate,duration', '-of', 'csv=p=0', joined]
  const [sampleRate, seconds] = String(execFileSync('ffprobe', probeArgs)).split(',').map(Number)
  expect([sampleRate, Math.round(seconds ?? 0)]).toEqual([16_000, 2])

  // The same jobs run again, but now each reports its progress and waits.
  await configure(app, { hold: true })
  // Recording starts after the first round has finished, so the list holds messages of the held
  // jobs alone.
  const pushes = await recordPushes(app)
  // This isn't awaited, because the jobs don't end until they are cancelled further down.
  const held = runJobs(app)
  // Five jobs give six messages, as parsePDF is expected twice. Both lists are sorted, because
  // jobs that run side by side report in no fixed order.
  const progressTypes = ['translate', 'plugin:translate', 'parsePDF', 'parsePDF', 'tts', 'ytdlp']
  await expect
    .poll(() =>
      pushes
        .map(({ type }) => type)
        .filter((type) => type.endsWith(':progress'))
        .sort(),
    )
    .toEqual(progressTypes.map((type) => `${type}:progress`).sort())

  // The settings must change while the jobs are held and before the cancels. Each cancel then has
  // to reach the instance that began the job, not the newest one.
  await configure(app, { apiKey: 'another key' })
  const child = await app.page.evaluate(async () => {
    const { plugin } = SIVU
    // After the change of settings, these two calls create new instances of the plugins, which don't know the jobs.
    const started = await plugin.exec('Probe', 'startChild')
    await plugin.getYtdlpDownloadInfo('example.test/film')
    // The ids are those that runJobs gave to its jobs.
    await plugin.stopTranslate('Probe', 'text')
    await plugin.stopTranslate('Probe', 'document')
    await plugin.cancelLocalParsePdf('Probe', 'parse')
    await plugin.ttsCancel('Probe', 'speech')
    await plugin.ytdlpCancelDownload('video')
    return started.success ? Number(started.data) : Number.NaN
  })
  expect(await held).toMatchObject({
    text: { success: false, error: { message: 'Cancelled' } },
    document: { success: false, error: { message: 'Cancelled' } },
    parse: expect.stringContaining('Cancelled'),
    speech: { success: false, error: 'Cancelled' },
    video: { success: false, error: 'Cancelled' },
  })
  // The cancelled run had the same translateId as the first one, and must neither remove nor
  // damage the result that was already there.
  expect(readFileSync(inLibrary('pdf/paper/ja-probe/dual.pdf'))).toEqual(fixturePdf('paper').pdf)
  // Filtering for missing paths makes a failure name the files that are gone.
  const earlier = [inLibrary('pdf/paper/extracted/full.md'), spoken, joined, video]
  expect(earlier.filter((path) => !existsSync(path))).toEqual([])

  // The child must be alive before the stop, or the last check would pass without proving
  // anything.
  expect(isRunning(child)).toBe(true)
  await app.stop()
  await expect.poll(() => isRunning(child)).toBe(false)
})
