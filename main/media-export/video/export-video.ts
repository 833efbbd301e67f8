// Writes a copy of a film with its subtitles drawn into the picture.
import { stat } from 'node:fs/promises'
import { clamp } from 'es-toolkit'
import { CodedError, failedReply } from '../../../base/errors/coded-error'
import type { MediaSubtitleRenderProps } from '../../../base/subtitles/types'
import { promiseWithSignal } from '../../../base/timeout'
import type {
  MediaExportPayload,
  VideoExportMode,
  VideoExportWarning,
  VideoRenderMode,
  VideoSubtitleExportResult,
} from '../../../bridge/media-export'
import { appLogger, createUuid, type GroupContext, hostText, notify, placeFile } from '../../host'
import type { Dialogs } from '../../platform'
import { probeMedia } from '../probe'
import { prepareExportRenderProps } from '../render-props'
import { checkExportPayload, resolveExportBaseName } from '../source'
import { detectFfmpegCapabilities } from './capabilities'
import { encodeFilm } from './encode-film'
import { chooseAudioEncoding, getEncoderProfiles } from './encoding-plan'
import { registerSubtitleExportTask, removeSubtitleExportTask } from './export-tasks'
import { chooseExportStrategy } from './strategy'
import { drawWithAss, drawWithCards } from './subtitle-drawing'
import { verifyExportOutput } from './verify'

/**
 * Asks for the target, registers the task and turns the outcome of `writeVideo` into a reply. Once
 * the payload has passed its check, errors and cancellations are returned as results instead of
 * being thrown. The task id is the key for cancelling and also goes out with each progress
 * message.
 */
export async function exportVideoWithSubtitles(
  context: GroupContext,
  payload: MediaExportPayload,
  options?: { mode?: VideoExportMode },
  taskId = `media-subtitle-${createUuid()}`,
): Promise<VideoSubtitleExportResult> {
  const checked = checkExportPayload(payload)
  if ('error' in checked) return failedReply(checked.error, 'exportFailed')
  const source = checked.path
  const task = new AbortController()
  try {
    const target = await chooseSubtitledVideoPath(context.platform.dialogs, source, payload.sourceFileName)
    // Closing the dialog is no error, so this reply has no message, unlike that of a cancelled
    // render.
    if (!target) return { success: false, canceled: true }
    if (await isSameFile(source, target)) throw new CodedError('videoWouldBeReplaced', {})
    // Registered only now, so a request to cancel finds nothing while the dialog is open.
    registerSubtitleExportTask(taskId, task)
    const mode = options?.mode === 'quality' ? 'quality' : 'fast'
    // Without `await` the `finally` below would remove the task while the export still runs, and
    // the `catch` would miss its errors.
    return await writeVideo({
      context,
      source,
      target,
      mode,
      taskId,
      task,
      props: prepareExportRenderProps(payload),
    })
  } catch (error) {
    // The signal decides and not the error, because the step that was interrupted can fail with an
    // error of its own.
    if (task.signal.aborted)
      return { success: false, canceled: true, error: 'Render cancelled', renderMode: 'ffmpeg' }
    appLogger.error('导出带字幕视频失败:', error)
    return { ...failedReply(error, 'exportFailed'), renderMode: 'ffmpeg' }
  } finally {
    removeSubtitleExportTask(taskId, task)
  }
}

const chooseSubtitledVideoPath = (dialogs: Dialogs, source: string, sourceFileName?: string) =>
  dialogs.save({
    title: hostText('exportSubtitledVideo'),
    buttonLabel: hostText('export'),
    defaultPath: `${resolveExportBaseName(source, sourceFileName)}_subtitled.mp4`,
    filters: [{ name: hostText('videos'), extensions: ['mp4'] }],
  })

/**
 * Compares device and inode, so a link to the source counts as the source. A target that doesn't
 * exist yet gives undefined and is therefore a different file. A missing source rejects.
 */
async function isSameFile(source: string, target: string): Promise<boolean> {
  const [one, other] = await Promise.all([
    stat(source),
    stat(target).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error // Such as a name that is too long, which would fail only after the export.
      return undefined
    }),
  ])
  return one.dev === other?.dev && one.ino === other.ino
}

interface VideoExport {
  context: GroupContext
  source: string
  target: string
  props: MediaSubtitleRenderProps
  mode: VideoExportMode
  taskId: string
  task: AbortController
}

/**
 * Examines the film, chooses the strategy and prepares the drawing before anything is written.
 * Encoding and verification then work on a temporary path from `placeFile`, so an error or a
 * cancellation up to that point leaves an existing target untouched.
 */
async function writeVideo(video: VideoExport): Promise<VideoSubtitleExportResult> {
  const { context, source, props, mode, taskId, task } = video
  // Neither call is given the signal, so the wait for both is tied to it instead.
  const [capabilities, media] = await promiseWithSignal(
    Promise.all([detectFfmpegCapabilities(), probeMedia(source)]),
    task.signal,
  )
  const { strategy, reasons } = chooseExportStrategy(props, mode, capabilities)
  appLogger.info('Selected subtitle export strategy', { strategy, reasons, taskId })
  if (strategy === 'ffmpeg-unavailable')
    throw new CodedError(
      'noVideoEncoder',
      {},
      { message: `FFmpeg subtitle export unavailable: ${reasons.join(',')}` },
    )
  const { picture } = media
  if (!picture) throw new CodedError('noVideoTrack', {})
  const profiles = getEncoderProfiles(mode, capabilities)
  // The strategy looks only at filters, so the encoders need this check of their own. `encodeFilm`
  // would have no error to throw for an empty list.
  if (!profiles.length) throw new CodedError('noVideoEncoder', {})

  // If neither length is known, the progress stays at 0 instead of being divided by zero.
  const seconds = props.durationInSeconds || media.duration
  const pushProgress = (progress: number) =>
    notify(context.window, 'export-media:progress', {
      progress,
      taskId,
      signalId: taskId,
      renderUUID: taskId,
    })
  const hasCards = strategy === 'sharp-overlay'
  const drawing = hasCards
    ? await drawWithCards(context.platform.hiddenPages, props, picture, task.signal)
    : await drawWithAss(props, picture)
  const renderMode: VideoRenderMode = hasCards ? 'overlay' : 'ffmpeg'
  let warnings: VideoExportWarning[] = []
  try {
    await placeFile(video.target, async (beside) => {
      await encodeFilm({
        source,
        target: beside,
        picture,
        drawing,
        profiles,
        signal: task.signal,
        audioOptions: chooseAudioEncoding(media.audioCodecs, mode, capabilities),
        // Each further profile starts again at 1, so the progress can fall back during an export.
        onStart: () => pushProgress(1),
        // 30 of 120 finished seconds give 25. The limit of 99 keeps 100 for the end of the
        // encoding, even if ffmpeg reports more seconds than expected.
        onProgress: (done) => pushProgress(seconds ? clamp((done / seconds) * 100, 0, 99) : 0),
      })
      pushProgress(100)
      warnings = await verifyExportOutput(beside, props.durationInSeconds)
      // The next step replaces the target, so the export can't be cancelled after this point.
      task.signal.throwIfAborted()
      // From here on a request to cancel returns false, so nobody is told that a film was
      // cancelled which then replaces the target. The later removal in `exportVideoWithSubtitles`
      // finds nothing to do.
      removeSubtitleExportTask(taskId, task)
    })
  } finally {
    // Must wait until all attempts are over, since each of them reads the drawing again. It also
    // runs after errors and cancellations.
    await drawing.dispose()
  }
  // Warnings don't undo the export. The film is already in its place, and they are only logged and
  // passed on.
  if (!warnings.length) return { success: true, filePath: video.target, renderMode }
  appLogger.warn(`${hasCards ? 'Overlay' : 'FFmpeg'} subtitle export verification warnings`, {
    filePath: video.target,
    reasons: warnings,
  })
  return { success: true, filePath: video.target, renderMode, verificationWarnings: warnings }
}
