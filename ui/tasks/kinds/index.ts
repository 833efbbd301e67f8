// The kinds of background tasks. A new kind is a row here.
import { CodedError } from '../../../base/errors/coded-error'
import type { TaskType } from '../../common/task-types'
import { linkDownload } from './link-download'
import { modelDownload } from './model-download'
import { pluginUpdate } from './plugin-update'
import { speech } from './speech'
import type { TaskKind } from './task-kind'
import { toMarkdown } from './to-markdown'
import { transcript } from './transcript/transcript'
import { translate } from './translate'

const doNothing: TaskKind['run'] = async () => {}

/**
 * Because the function is async, the error arrives as a rejected promise, like a failure in the
 * run of another kind.
 */
const refuse: TaskKind['run'] = async ({ task }) => {
  throw new CodedError('taskTypeUnknown', { type: task.taskType })
}

/** The kinds in the order in which screens list them. */
export const taskKinds: Record<TaskType, TaskKind> = {
  translate,
  toMd: toMarkdown,
  ocr: { label: ['sivu323', 'OCR'], maxConcurrency: 2, outputFolder: 'sivu_ocr', run: doNothing },
  summary: { label: ['sivu246', '摘要'], maxConcurrency: 2, outputFolder: 'sivu_summary', run: doNothing },
  tts: speech,
  transcript,
  linkParse: linkDownload,
  modelDownload,
  pluginUpdate,
}

/**
 * Gives tasks of an unknown type a label, a limit and a folder like the others, so that they can
 * still be listed. Only running one fails.
 */
const unknownKind: TaskKind = {
  label: ['sivu493', '未知任务'],
  maxConcurrency: 1,
  outputFolder: 'sivu_output',
  run: refuse,
}

/**
 * A stored type can be any string. For 'constructor' a plain lookup would find the function that
 * every object inherits, while Object.hasOwn leads to unknownKind.
 */
export const kindOf = ({ taskType }: { taskType: string }): TaskKind =>
  Object.hasOwn(taskKinds, taskType) ? taskKinds[taskType as TaskType] : unknownKind
