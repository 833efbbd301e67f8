// Saves the results of completed tasks at a place that the user chooses.
import { textOf } from '../../../base/values'
import type { ExportResult } from '../../../bridge/records'
import { host } from '../../common/host'
import type { FileTaskState } from '../../common/task-types'
import { storeMessage, type TextPair } from '../../common/texts'
import { extractImageFilenamesFromMarkdown, reportExport, workspaceFileExportBaseName } from '../../library'

/**
 * A save signals a missing result by rejecting; `exportsOf` runs it inside `reportExport`.
 */
type Export = (task: FileTaskState) => Promise<ExportResult>

/**
 * A task type may have several rows, each giving one menu entry: a translation offers two, and a
 * type without a row offers none.
 */
const EXPORTS: { taskType: string; text: TextPair; save: Export }[] = [
  { taskType: 'translate', text: ['sivu711', '导出双语'], save: (task) => exportPdf(task, 'dual') },
  { taskType: 'translate', text: ['sivu712', '导出译文'], save: (task) => exportPdf(task, 'single') },
  { taskType: 'toMd', text: ['sivu713', '导出MD'], save: exportMarkdown },
  { taskType: 'tts', text: ['sivu714', '导出音频'], save: exportAudio },
]

export const exportsOf = (task: FileTaskState) =>
  EXPORTS.filter(({ taskType }) => taskType === task.taskType).map(({ text, save }) => ({
    text,
    run: () => reportExport(() => save(task)),
  }))

async function exportPdf({ result, fileId, fileData }: FileTaskState, mode: 'dual' | 'single') {
  // `mode` is also the key of the path in the result. The suggested name is the last part of that
  // path with the document's id replaced by its name: "out/id7-dual.pdf" for id "id7" and name
  // "Paper" gives "Paper-dual.pdf". The replacement is a function so that "$&" in a document's
  // name stays literal.
  const path = textOf(result?.[mode])
  if (!path) throw new Error(storeMessage('sivu13', '文件不存在'))
  // Files in the library are named after their document's id.
  const name = path.replace(/^.*[\\/]/, '').replace(fileId, () => fileData.name)
  return host.exportFileDialog(path, fileData, name)
}

async function exportMarkdown({ result, fileData }: FileTaskState) {
  const path = textOf(result?.mdPath)
  // A missing path and a reply that isn't text end in the same error below, while an empty file is
  // still exported.
  const markdown = path ? await host.file.readFile(path, 'utf-8', result?.isAbsPath === true) : null
  if (typeof markdown !== 'string') throw new Error(storeMessage('sivu13', '文件不存在'))
  const usedImages = extractImageFilenamesFromMarkdown(markdown)
  return host.file.exportMarkdownBundle({
    markdown,
    fileName: workspaceFileExportBaseName(fileData),
    usedImages,
    // Without image names the host would pack the whole folder, and a stored task could name any folder.
    imageDirectory: usedImages.length ? textOf(result?.imagePath) : undefined,
    workspaceId: fileData.workspaceId,
  })
}

async function exportAudio({ result, fileData }: FileTaskState) {
  const path = textOf(result?.audioPath)
  if (!path) throw new Error(storeMessage('sivu329', '未找到音频文件'))
  // The file name stored with the result comes first; without one, the document's name is
  // suggested.
  return host.exportFileDialog(path, fileData, textOf(result?.file_name) || fileData.name)
}
