// Exports the subtitles of a recording to a file of their own or into a copy of the video, and shows the result in a
// notice.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { isRecord } from '../../../../base/values'
import type {
  SubtitleFileFormat,
  VideoExportMode,
  VideoExportWarning,
  VideoSubtitleExportResult,
} from '../../../../bridge/media-export'
import { customEvents, eventBus } from '../../../common/events'
import type { Sivu } from '../../../common/host'
import { storeMessage, type TextPair } from '../../../common/texts'
import { toast } from '../../../kit'
import type { RunningExport } from '../../session/media-job'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'

type Host = Pick<Sivu, 'file'>

/**
 * Exports a video. The export belongs to the session, so that it continues while other tabs and documents are shown.
 * Never rejects.
 */
export async function exportVideo(host: Host, session: MediaSubtitleSession, mode: VideoExportMode) {
  if (session.runningExport) return
  const running = new VideoExport(host, createSubtitleExportTaskId(session.fileId))
  setRunning(session, running)
  const stopListening = eventBus.on(customEvents.RendererMessage, ({ type, ipcData }) => {
    if (type === 'export-media:progress') running.follow(ipcData)
  })
  try {
    const payload = { ...session.renderProps, showSubtitle: true }
    const result = await host.file.exportVideoWithSubtitles(payload, { mode }, running.taskId)
    if (result.success)
      toast.success(storeMessage('sivu5', '导出成功'), buildExportSuccessDescription(result))
    else reportFailure(result)
  } catch (error) {
    toast.error(storeMessage('sivu6', '导出失败'), error)
  } finally {
    stopListening()
    setRunning(session, undefined)
  }
}

/** Exports the subtitles as a file of their own. Never rejects. */
export async function exportSubtitleFile(
  host: Host,
  session: MediaSubtitleSession,
  format: SubtitleFileFormat,
) {
  try {
    const payload = { ...session.renderProps, showSubtitle: true }
    const result = await host.file.exportSubtitleFile(payload, { format })
    if (result.success) toast.success(storeMessage('sivu5', '导出成功'), result.filePath)
    else reportFailure(result)
  } catch (error) {
    toast.error(storeMessage('sivu6', '导出失败'), error)
  }
}

class VideoExport implements RunningExport {
  progress = 0
  isCancelling = false

  constructor(
    private readonly host: Host,
    readonly taskId: string,
  ) {
    makeObservable(this, { progress: observableRef, isCancelling: observableRef })
  }

  /** Reads a progress report, and ignores those of other exports. */
  follow(report: unknown) {
    if (!isRecord(report) || report.taskId !== this.taskId) return
    const progress = Math.min(100, Math.max(0, Number(report.progress) || 0))
    runInAction(() => {
      this.progress = progress
    })
  }

  /**
   * Cancels the export, which then ends with its own reply. While the save dialog is open there is nothing to cancel
   * yet.
   */
  cancel = async () => {
    this.#setCancelling(true)
    try {
      const isCancelled = await this.host.file.cancelVideoWithSubtitlesExport(this.taskId)
      if (!isCancelled) this.#setCancelling(false)
    } catch (error) {
      this.#setCancelling(false)
      toast.error(storeMessage('sivu630', '取消导出失败'), error)
    }
  }

  #setCancelling(isCancelling: boolean) {
    runInAction(() => {
      this.isCancelling = isCancelling
    })
  }
}

const createSubtitleExportTaskId = (fileId: string) =>
  `media-subtitle-export-${fileId}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`

function setRunning(session: MediaSubtitleSession, running: RunningExport | undefined) {
  runInAction(() => {
    session.runningExport = running
  })
}

/**
 * Only the `canceled` field marks a cancelled export, since the file name in an error's text can contain the word too.
 */
function reportFailure(result: { canceled?: boolean }) {
  if (result.canceled) toast({ title: storeMessage('sivu629', '已取消导出') })
  else toast.error(storeMessage('sivu6', '导出失败'), result)
}

const engineTexts: Record<string, TextPair> = {
  overlay: ['sivu623', '原生字幕合成'],
  ffmpeg: ['sivu624', 'FFmpeg 字幕滤镜'],
}

const warningTexts: Record<VideoExportWarning, TextPair> = {
  'output-file-missing': ['sivu3250', '没有生成文件'],
  'output-file-empty': ['sivu3251', '文件为空'],
  'output-probe-failed': ['sivu3252', '无法检查文件'],
  'output-missing-video-stream': ['sivu3253', '没有画面'],
  'output-duration-mismatch': ['sivu3254', '时长与原视频不同'],
}

function buildExportSuccessDescription({
  filePath,
  renderMode,
  verificationWarnings = [],
}: Extract<VideoSubtitleExportResult, { success: true }>): string {
  const engine = engineTexts[renderMode]
  const warnings = verificationWarnings.map((warning) => storeMessage(...warningTexts[warning]))
  return [
    filePath,
    engine && `${storeMessage('sivu625', '导出引擎')}: ${storeMessage(...engine)}`,
    warnings.length && `${storeMessage('sivu626', '校验提示')}: ${warnings.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n')
}
