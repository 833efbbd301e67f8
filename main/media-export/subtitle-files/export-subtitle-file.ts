// Exports the subtitles of a recording into a subtitle file.
import { writeFile } from 'node:fs/promises'
import { dirname, extname } from 'node:path'
import { failedReply } from '../../../base/errors/coded-error'
import type { MediaSubtitleRenderProps } from '../../../base/subtitles/types'
import type {
  MediaExportPayload,
  SubtitleFileExportResult,
  SubtitleFileFormat,
} from '../../../bridge/media-export'
import { appLogger, ensureFolder, hostText, placeFile } from '../../host'
import { addExtension, type Dialogs } from '../../platform'
import { probeMedia } from '../probe'
import { prepareExportRenderProps } from '../render-props'
import { checkExportPayload, resolveExportBaseName } from '../source'
import { buildAssScript } from './ass-script'
import { toLrc, toSrt, toVtt } from './text-formats'

/**
 * Only a format that places lines in the frame makes the export probe the recording for its size.
 * The others contain just times and text.
 */
const writers: Record<
  SubtitleFileFormat,
  { write(props: MediaSubtitleRenderProps): string; placesLinesInFrame?: true }
> = {
  srt: { write: (props) => toSrt(props.transcriptItems) },
  vtt: { write: (props) => toVtt(props.transcriptItems) },
  ass: { write: buildAssScript, placesLinesInFrame: true },
  lrc: { write: (props) => toLrc(props.transcriptItems) },
}

/**
 * Checks the payload before it opens the dialog, so nobody chooses a name for an export that can't
 * happen. Failures come back as replies instead of being thrown.
 */
export async function exportSubtitleFile(
  dialogs: Pick<Dialogs, 'save'>,
  payload: MediaExportPayload,
  { format = 'srt' }: { format?: SubtitleFileFormat } = {},
): Promise<SubtitleFileExportResult> {
  const source = checkExportPayload(payload)
  if ('error' in source) return failedReply(source.error, 'exportFailed')
  try {
    const filePath = await chooseSubtitleFilePath(dialogs, source.path, format, payload.sourceFileName)
    // Closing the dialog isn't an error, so this reply has none.
    if (!filePath) return { success: false, canceled: true, format }
    const props = prepareExportRenderProps(payload)
    // The probed size comes last in order to replace the payload's. Spreading `undefined` adds
    // nothing, so without a probed picture the earlier size remains.
    const content = buildSubtitleFileContent(format, {
      ...props,
      ...(writers[format].placesLinesInFrame && (await readFrameSize(source.path))),
    })
    // The content is complete by now, so a failure to build it creates no folder.
    await ensureFolder(dirname(filePath))
    await placeFile(filePath, (beside) => writeFile(beside, content))
    return { success: true, filePath, format }
  } catch (error) {
    appLogger.error('导出字幕文件失败:', error)
    return { ...failedReply(error, 'exportFailed'), format }
  }
}

/**
 * Needs complete props, because it neither probes the recording nor fills in fields.
 */
export const buildSubtitleFileContent = (
  format: SubtitleFileFormat,
  props: MediaSubtitleRenderProps,
): string => writers[format].write(props)

async function chooseSubtitleFilePath(
  dialogs: Pick<Dialogs, 'save'>,
  mediaPath: string,
  format: SubtitleFileFormat,
  sourceFileName?: string,
): Promise<string | undefined> {
  const chosen = await dialogs.save({
    title: hostText('exportSubtitles'),
    buttonLabel: hostText('export'),
    defaultPath: `${resolveExportBaseName(mediaPath, sourceFileName)}.${format}`,
    filters: [{ name: `${format.toUpperCase()} ${hostText('subtitles')}`, extensions: [format] }],
  })
  if (!chosen) return undefined
  const extension = extname(chosen)
  // Ignores case, so "song.LRC" stays exactly as the user confirmed it.
  if (extension.toLowerCase() === `.${format}`) return chosen
  // The dialog hasn't asked about replacing a file with this changed name. If "talk.lrc" exists,
  // "talk.txt" therefore leads to "talk (2).lrc".
  return addExtension(chosen.slice(0, chosen.length - extension.length), format)
}

/** The page doesn't know the size of videos that it can't play. Undefined for a recording without a picture. */
async function readFrameSize(path: string): Promise<{ width: number; height: number } | undefined> {
  // A damaged video can have subtitles too.
  const { picture } = await probeMedia(path).catch(() => ({ picture: undefined }))
  // Picks the two fields, so that the stream index and the frame rate don't end up in the render
  // props.
  return picture && { width: picture.width, height: picture.height }
}
