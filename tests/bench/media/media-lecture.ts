// Opens a short film with three hours of bilingual cues, and measures the frames of the window.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { makeRecording, makeTranscript } from '../../media/make-recording'
import { writeLibrary } from '../../pdf-library'
import { RunningApp } from '../../running-app'
import type { WindowStores } from '../../window-stores'
import { endWatching, putChatTools, startWatching, type Watched } from '../ai/chat-steps'
import type { Figure } from '../figure'

export const CUE_COUNT = 3600
const MAX_STALL_MS = 100

/** `prepare` may add to the user data before the start. */
export async function startLecture(
  folder: string,
  prepare?: (userData: string) => void,
): Promise<RunningApp> {
  const userData = mkdtempSync(join(folder, 'media-'))
  const media = makeRecording({ seconds: 120, size: '1280x720' })
  const transcriptInfo = makeTranscript(
    Array.from(
      { length: CUE_COUNT },
      (_, index) => `Number ${index}: each beam runs to its own mirror and comes back.`,
    ),
    3,
  )
  // The translations are matched to the cues by position, one for each. The key must equal the
  // `translateId` below, which selects this list.
  const translates = [
    ['zh_cn-x', transcriptInfo.map((_, index) => ({ text: `第${index}束光射向镜子，再沿原路返回。` }))],
  ]
  const mediaSubtitleState = { showSubtitle: true, subtitleMode: 'bilingual', translateId: 'zh_cn-x' }
  const subtitleStyle = { animationPreset: 'pop' }
  const parts = { transcriptInfo, translates, mediaSubtitleState, subtitleStyle }
  writeLibrary(userData, [{ name: 'lecture', media, parts }])
  const app = new RunningApp('dist', userData, { env: { SIVU_BUILTIN_PLUGINS: join(userData, 'none') } })
  // Called after the library is written and before the application starts, so what it adds is on
  // the disk in time.
  prepare?.(userData)
  await app.open()
  // The steps that run in the window need these tools, so they are installed before the caller
  // gets the application. Stopping it is the caller's duty.
  await app.page.evaluate(putChatTools)
  return app
}

/**
 * Only what happens between the two calls is counted. `work` may act from outside through `page`
 * or run in the window itself.
 */
export async function watch(page: Page, work: () => Promise<unknown>): Promise<Watched> {
  await page.evaluate(startWatching)
  await work()
  return page.evaluate(endWatching)
}

/** Plays the same video without any interface around it. */
export async function playBare({ dataStore, workspaceStore }: WindowStores, frames: number) {
  const { path = '', workspaceId = '' } = dataStore.originFileData[0] ?? {}
  const video = document.createElement('video')
  // Chromium lets a video start without a user's gesture if it is muted.
  video.muted = true
  video.src = SIVU.getFileAddress(workspaceStore.getFullPath(workspaceId, path))
  // Covers the whole window, so the interface beneath is hidden while the video plays.
  video.style.cssText = 'position: fixed; inset: 0; z-index: 9999'
  document.body.append(video)
  await video.play()
  for (let frame = 0; frame < frames; frame++) await new Promise(requestAnimationFrame)
  // Removed again, so that it does not disturb the measurements that follow.
  video.remove()
}

export async function playVideo(page: Page) {
  await page.locator('video').evaluate(async (video: HTMLVideoElement) => {
    video.muted = true
    await video.play()
  })
}

export function frameFigures(what: string, { slowFrame, stall }: Watched, bare: Watched): Figure[] {
  return [
    {
      what: `${what}, slowest 5 % of frames`,
      value: slowFrame,
      unit: 'ms',
      limit: Math.max(32, 1.5 * bare.slowFrame),
      bare: { what: 'the bare video', value: bare.slowFrame },
    },
    {
      what: `${what}, longest block`,
      value: stall,
      unit: 'ms',
      limit: MAX_STALL_MS,
      bare: { what: 'the bare video', value: bare.stall },
    },
  ]
}
