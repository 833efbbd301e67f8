import { delay } from 'es-toolkit'
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { hasSpeech } from '../../../base/has-speech'
import { isRecord, textOf } from '../../../base/values'
import type { TTSGenerateRequest } from '../../../bridge/plugins'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import { resolveTTSLanguage } from '../../plugins'
import { openDocument } from '../open-document'
import { numberOf, type TaskAttempt, type TaskKind, type TaskServices } from './task-kind'

/** Speech services refuse requests that follow each other without a pause. */
const PAUSE_MS = 1000
/** The progress stays below 100 until the document is stored. */
const MAX_PROGRESS = 95

interface Paragraph {
  id: string
  text: string
  ttsSettings: Record<string, unknown>
}

/** Speaks a text, or the paragraphs of a dialogue, into a document of the library. */
export const speech: TaskKind = {
  label: ['sivu324', '语音合成'],
  maxConcurrency: 3,
  outputFolder: 'sivu_tts',

  run: (attempt, services) =>
    attempt.task.config.isParagraphSynthesis === true
      ? speakParagraphs(attempt, services)
      : speakText(attempt, services),

  async cancel(task, { host }) {
    const stop = running.get(task.batchId) ?? stopPlugin(host, textOf(task.config.pluginId), task.batchId)
    await stop()
  },

  async discard({ config }, { host }) {
    await deleteFiles(host, await keptPieces(host, config))
  },

  readProgress: ({ stage, message }) => (stage === 'processing' ? { progress: numberOf(message) } : {}),
}

/** Functions that stop what the host is doing for a task, by `batchId`. */
const running = new Map<string, () => Promise<unknown>>()

const stopPlugin = (host: Sivu, pluginId: string, signalId: string) => async () =>
  pluginId && host.plugin.ttsCancel(pluginId, signalId)

async function speakText(attempt: TaskAttempt, services: TaskServices) {
  const { pluginId, outputFolderId: _, ...request } = attempt.task.config
  const { batchId } = attempt.task
  const audio = await speak(attempt, services.host, textOf(pluginId), {
    ...request,
    text: textOf(request.text),
    signalId: batchId,
    fileName: temporaryName(batchId),
  })
  await storeDocument(attempt, services, audio)
}

async function speakParagraphs(attempt: TaskAttempt, services: TaskServices) {
  const { task, signal, update } = attempt
  const { host } = services
  const paragraphs = paragraphsOf(task.config)
  if (!paragraphs.some(({ text }) => hasSpeech(text))) throw new CodedError('speechTextMissing', {})
  const pieces = await keptPieces(host, task.config)
  const keepPieces = (paragraphAudioFiles: string[]) =>
    update({ config: { ...task.config, paragraphAudioFiles } })
  keepPieces([]) // This attempt uses them up. Only if it fails are they kept for the next one.
  try {
    for (const [index, paragraph] of paragraphs.entries()) {
      if (index < pieces.length) continue
      pieces.push(await speakParagraph(attempt, host, paragraph, index + 1))
      const progress = Math.round((pieces.length / paragraphs.length) * 100)
      update({ progress: Math.min(progress, MAX_PROGRESS) })
      await delay(PAUSE_MS, { signal })
    }
    await storeDocument(attempt, services, await join(attempt, host, pieces), pieces)
  } catch (error) {
    if (signal.aborted) await deleteFiles(host, pieces)
    else keepPieces(pieces)
    throw error
  }
  await deleteFiles(host, pieces)
}

async function speakParagraph(attempt: TaskAttempt, host: Sivu, paragraph: Paragraph, index: number) {
  const { id, text, ttsSettings } = paragraph
  const { pluginId, voiceName: _, ...voice } = ttsSettings
  try {
    if (!hasSpeech(text)) return await host.plugin.ttsPause(temporaryName(id))
    return await speak(attempt, host, textOf(pluginId), {
      ...voice,
      text,
      language: textOf(voice.language) || resolveTTSLanguage({ value: textOf(voice.voice) }),
      sampleRate: Math.trunc(numberOf(voice.sampleRate)),
      signalId: id,
      fileFormat: textOf(attempt.task.config.fileFormat) || 'wav',
      fileName: temporaryName(id),
      newFile: true,
    })
  } catch (error) {
    attempt.signal.throwIfAborted()
    throw new CodedError('speechPartFailed', { index }, { detail: error })
  }
}

/** Generates speech with a plugin and returns the path of the audio file. */
async function speak(
  { task, signal }: TaskAttempt,
  host: Sivu,
  pluginId: string,
  request: TTSGenerateRequest & { signalId: string },
): Promise<string> {
  const reply = await whileRunning(task.batchId, stopPlugin(host, pluginId, request.signalId), () =>
    // The file is temporary, whatever folder a task from somebody else names.
    host.plugin.ttsGenerate(pluginId, { ...request, outputDir: undefined }),
  )
  // A plugin may ignore the cancel and still write a file.
  if (signal.aborted && reply.success) await deleteFiles(host, [reply.data])
  signal.throwIfAborted()
  if (!reply.success) throw restoreError(reply, 'speechFailed')
  if (!reply.data) throw new CodedError('speechEmpty', {})
  return reply.data
}

async function join({ task, signal }: TaskAttempt, host: Sivu, pieces: string[]): Promise<string> {
  const { batchId, config } = task
  const stop = () => host.plugin.ttsCancelParagraphSynthesis(batchId)
  const audio = await whileRunning(batchId, stop, () =>
    host.plugin.ttsParagraphSynthesis(pieces, {
      outputFolderId: textOf(config.outputFolderId),
      signalId: batchId,
      fileName: temporaryName(batchId),
      fileFormat: textOf(config.fileFormat) || 'mp3',
    }),
  )
  if (signal.aborted) await deleteFiles(host, [audio])
  signal.throwIfAborted()
  return audio
}

/** Imports the audio under the user's name, with its text and its pieces beside it, and deletes the temporary file. */
async function storeDocument(
  { task, signal, update, waitForOwnWorkspace }: TaskAttempt,
  { host, dataStore, workspaceStore }: TaskServices,
  audio: string,
  pieces: string[] = [],
) {
  const { config, fileData } = task
  const fileName = textOf(config.fileName) || fileData.name
  const storeParts = async (file: LibraryFileRecord) => {
    // The part is sent in a list, since a single part would be written as JSON.
    const original = { fileName: 'original', ext: 'txt', contents: config.text }
    await host.file.saveFileData(file.path, [original], file.workspaceId)
    if (pieces.length) await host.file.copyFile(pieces, file, 'audios')
    signal.throwIfAborted()
  }
  try {
    await waitForOwnWorkspace()
    // The folder may have been deleted since the task was created.
    const folder = workspaceStore.getFolder(textOf(config.outputFolderId))
    const file = await dataStore.createFile({ path: audio }, folder?.folderId, { fileName, storeParts })
    if (!file) throw new CodedError('fileNotCreated', {})
    const result = { file_name: fileName, audioPath: file.path, isAbsPath: false }
    update({ fileData: file, fileId: file.fileId, result })
    toast({
      title: storeMessage('sivu5441', '语音已生成'),
      description: fileName,
      variant: 'success',
      action: {
        label: storeMessage('sivu226', '打开'),
        onClick: () => void openDocument(file.fileId, dataStore),
      },
    })
  } catch (error) {
    signal.throwIfAborted()
    throw new CodedError('speechNotSaved', {}, { detail: error })
  } finally {
    await deleteFiles(host, [audio])
  }
}

async function whileRunning<T>(batchId: string, stop: () => Promise<unknown>, work: () => Promise<T>) {
  running.set(batchId, stop)
  try {
    return await work()
  } finally {
    // A retry may have started in the meantime.
    if (running.get(batchId) === stop) running.delete(batchId)
  }
}

/** Each attempt uses its own file name, since the worker of a cancelled attempt may still write. */
const temporaryName = (id: string) => `${id}-${Date.now()}`

export const paragraphsOf = ({ paragraphs }: Record<string, unknown>): Paragraph[] =>
  (Array.isArray(paragraphs) ? paragraphs.filter(isRecord) : []).map(({ id, text, ttsSettings }) => ({
    id: textOf(id),
    text: textOf(text),
    ttsSettings: isRecord(ttsSettings) ? ttsSettings : {},
  }))

/**
 * Returns the audio of the first paragraphs that a failed attempt has kept. Stored tasks can come with a copied library, so
 * only files in our temporary folder are used.
 */
async function keptPieces(host: Sivu, { paragraphAudioFiles }: Record<string, unknown>): Promise<string[]> {
  const noted = Array.isArray(paragraphAudioFiles) ? paragraphAudioFiles.map(textOf) : []
  if (!noted.length) return []
  const folder = host.getLocalPath([await host.file.getTempDir(), 'tts'])
  const isOurs = (path: string) => host.getLocalPath([path, '..']) === folder
  const exists = await Promise.all(noted.map((path) => isOurs(path) && host.file.pathExist(path)))
  const missing = exists.indexOf(false)
  return missing < 0 ? noted : noted.slice(0, missing)
}

async function deleteFiles(host: Sivu, paths: string[]) {
  const deletions = await Promise.allSettled(paths.map((path) => host.file.deleteFile(path)))
  for (const deletion of deletions)
    if (deletion.status === 'rejected') console.warn('A temporary file stays:', deletion.reason)
}
