// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { cue, openRecording } from '../../testing/open-recording'
import { exportVideo } from './subtitle-exports'

test('a cancel that comes while the save dialog is open can be repeated', async () => {
  let isDialogOpen = true
  // This export never settles, so the session keeps its runningExport throughout the test.
  const { host, session } = await openRecording({ transcriptInfo: [cue(1, 'one')] }, () => ({
    'file.exportVideoWithSubtitles': () => new Promise(() => {}),
    'file.cancelVideoWithSubtitlesExport': () => !isDialogOpen,
  }))
  // Not awaited, as it never ends. exportVideo sets runningExport before its first await, so the
  // next line already finds it.
  void exportVideo(host, session, 'fast')
  await session.runningExport?.cancel()
  expect(session.runningExport?.isCancelling).toBe(false)
  isDialogOpen = false
  await session.runningExport?.cancel()
  expect(session.runningExport?.isCancelling).toBe(true)
})
