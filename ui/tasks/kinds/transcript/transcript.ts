/*
 * Turns a recording into subtitle segments with the help of a plugin. `transcribe` reserves an
 * output name, converts the recording to sound and passes both to `recognize`, which unwraps the
 * plugin's reply. The segments go into the task's result, and for a library document
 * `storeTranscript` writes them first. The cancel signal is checked after the conversion and again
 * after the recognition. The plugin knows the run by its `batchId`, which `stopPlugin` sends again
 * to end it.
 */
import { clamp } from 'es-toolkit'
import { CodedError, restoreError, toRequestFailure } from '../../../../base/errors/coded-error'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'
import type { Sivu } from '../../../common/host'
import type { FileTaskState, TaskFile } from '../../../common/task-types'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import { hasOutput, isLibraryDocument, isOutsideFile, toPluginFile } from '../task-files'
import {
  type CancelOptions,
  numberOf,
  type TaskAttempt,
  type TaskKind,
  type TaskServices,
} from '../task-kind'
import { outputNameOf, reserveOutputName } from './output-name'
import { confirmReplacing, confirmReplacingFile } from './replace-question'
import { storeTranscript } from './store-transcript'

/** The method has different names in different plugins. They are tried in this order. */
const CANCEL_METHODS = ['cancelProcess', 'cancelTranscript', 'cancel']

const OUTPUT_FOLDER = 'sivu_transcript'

/** Transcribes a recording with a speech recognition plugin. */
export const transcript: TaskKind = {
  label: ['sivu325', '转写'],
  maxConcurrency: 2,
  outputFolder: OUTPUT_FOLDER,

  // The error of an aborted signal passes through here as well, so a cancelled run rejects like a
  // failed one.
  run: (attempt, services) =>
    transcribe(attempt, services).catch((error) => {
      throw toRequestFailure(error, 'transcriptionFailed')
    }),

  cancel: stopPlugin,

  async confirmRetry(file, host) {
    if (isOutsideFile(file)) {
      // For "/data/lecture.mp4" this looks for "/data/sivu_transcript/lecture/lecture.json". The
      // file name must be formed as in `reserveOutputName`, or the result would not be found.
      const hasResult = await hasOutput(host, file, OUTPUT_FOLDER, `${outputNameOf(file.name)}.json`)
      return !hasResult || confirmReplacingFile()
    }
    const { path, workspaceId } = toPluginFile(file)
    try {
      const { transcriptInfo } = await host.file.readFileData(path, 'transcriptInfo', workspaceId)
      // Counts the normalized cues, so an empty transcript gives 0 and the retry goes on without a
      // question.
      return await confirmReplacing(normalizeTranscriptList(transcriptInfo).length)
    } catch (error) {
      console.warn(`The transcript of ${path} cannot be read:`, error)
      return true // A new transcript can replace a damaged one.
    }
  },

  readProgress({ progress, percentage, percent, speed, language }) {
    // Plugins report progress under different names, or nested as { progress: { progress: 40 } }.
    // If none is present the figure is NaN and `progress` is left out, which keeps the last value
    // on the task. A figure of 140 becomes 100.
    const figure = Number((isRecord(progress) ? progress.progress : progress) ?? percentage ?? percent)
    return {
      ...(textOf(language) && { result: { language } }),
      ...(Number.isFinite(figure) && { progress: clamp(figure, 0, 100) }),
      ...(typeof speed === 'number' && speed >= 0 && { speed }),
    }
  },
}

async function transcribe({ task, signal, update }: TaskAttempt, services: TaskServices) {
  const { host } = services
  const { config, fileData } = task
  // Both checks come before a name is reserved or a sound file made, so a failure here leaves
  // nothing to tidy up.
  if (!textOf(config.serviceId)) throw new CodedError('transcriptionServiceMissing', {})
  if (!modelOf(config)) throw new CodedError('transcriptionModelMissing', {})

  const isInLibrary = isLibraryDocument(fileData)
  const outputPath = textOf(config.outputPath)
  const outputDir = outputPath || (await host.file.getTempDir())
  const outputName = reserveOutputName(outputDir, fileData.name || textOf(fileData.fileId))
  const sound = await convertToSound(host, fileData)
  try {
    // A cancel during the conversion ends the run before the plugin starts. Being inside the
    // `try`, it still releases the name and deletes a temporary sound file.
    signal.throwIfAborted()
    const result = await recognize(host, task, {
      inputFile: sound,
      outputDir,
      outputFileName: outputName.name,
    })
    // A plugin that ignored the cancel may still return segments, which must not replace the
    // stored transcript.
    signal.throwIfAborted()
    const segments = segmentsIn(result)
    // An empty result is not stored, so the old transcript and its translations remain. The task
    // still ends with an empty `transcription`.
    if (isInLibrary && segments.length) {
      await storeTranscript(services, fileData, segments, generatedFilesIn(result))
    }
    const { language } = result
    // `outputPath` is reported only if it was configured, so the temporary folder does not appear
    // in the result.
    update({
      result: {
        transcription: segments,
        ...(textOf(language) && { language }),
        ...(outputPath && { outputPath }),
      },
    })
  } finally {
    outputName.release()
    if (!isInLibrary) await deleteSound(host, sound)
  }
}

/** Converts the recording for the plugin. The result stays beside a recording of the library, and is temporary for others. */
const convertToSound = (host: Sivu, file: TaskFile): Promise<string> =>
  isLibraryDocument(file)
    ? host.file.mediaToWav(toPluginFile(file))
    : host.file.audioFileToWav(textOf(file.path))

/**
 * Only logs a failure. It is awaited in a `finally`, where an error would take the place of the
 * run's own outcome.
 */
const deleteSound = (host: Sivu, path: string) =>
  host.file.deleteFile(path).catch((error) => console.warn('A converted recording was not deleted:', error))

async function recognize(host: Sivu, { batchId, config }: FileTaskState, files: Record<string, string>) {
  // A missing or unreadable length becomes 0, which turns `autoDetect` on. "40" becomes 40 and
  // turns it off.
  const maxLength = numberOf(config.maxLength)
  const reply = await host.plugin.exec(textOf(config.serviceId), 'transcript', {
    ...files,
    outputFormats: ['json'],
    uuid: batchId,
    modelId: modelOf(config),
    modelValue: modelOf(config),
    language: textOf(config.language) || 'auto',
    maxLength,
    autoDetect: maxLength === 0,
    needAgent: false,
  })
  if (!reply.success) throw restoreError(reply.error, 'transcriptionFailed')
  const data = isRecord(reply.data) ? reply.data : {}
  // Some plugins wrap their result once more: { success: true, data: { segments } } gives {
  // segments }, while a bare { segments } is used as it is.
  const result = isRecord(data.data) ? data.data : data
  // Only an explicit `false` is a failure, since a reply may have no `success` at all. Without an
  // `error`, the object itself is passed on, so that a `message` beside `success` is kept.
  const failed = [data, result].find(({ success }) => success === false)
  if (failed) throw restoreError(failed.error || failed, 'transcriptionFailed')
  return result
}

const modelOf = ({ modelId, modelValue }: FileTaskState['config']) => textOf(modelId) || textOf(modelValue)

/**
 * The first array wins even if it is empty: an empty `transcription` hides filled `segments`.
 */
const segmentsIn = ({ transcription, segments }: Record<string, unknown>): unknown[] =>
  [transcription, segments].find(Array.isArray) ?? []

/** The list of files can be at several places, since plugins wrap their results differently. */
const generatedFilesIn = (result: Record<string, unknown>): string[] =>
  [result, result.result, result.data, result.payload]
    .filter(isRecord)
    .flatMap(({ generatedFiles }) => generatedFiles)
    .map(textOf)

/** Stops the plugin. Throws if it knows none of the methods or has not started the transcription yet. */
async function stopPlugin(
  { batchId, config, fileId }: FileTaskState,
  { host }: TaskServices,
  { silent, isLastTry }: CancelOptions,
) {
  const serviceId = textOf(config.serviceId)
  // Without a service `transcribe` fails before it calls a plugin, so there is nothing to stop.
  if (!serviceId) return
  let failure: unknown
  for (const method of CANCEL_METHODS) {
    // The same id goes out under two names, `processId` and `uuid`; the latter is what `recognize`
    // sent at the start.
    const options = { processId: batchId, uuid: batchId, fileId, needAgent: false }
    const reply = await host.plugin.exec(serviceId, method, options)
    const result = reply.success && isRecord(reply.data) ? reply.data : {}
    // A reply without `success: false` in its data counts as stopped, and the remaining names are
    // not tried.
    if (reply.success && result.success !== false) {
      if (!silent) toast.success(storeMessage('sivu724', '转写已取消'))
      return
    }
    // Overwritten on each round, so the failure of the last name, `cancel`, is the one reported.
    failure = reply.success ? result.error : reply.error
  }
  const title = storeMessage('sivu1352', '取消转写失败')
  // Before the last try the user sees no message here, but the caller gets the error in either
  // case.
  if (isLastTry) toast.error(title, failure)
  throw restoreError(failure, 'transcriptionNotCancelled')
}
