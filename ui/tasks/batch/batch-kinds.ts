// The kinds of work that the batch dialog starts. A new kind is a row here and a form that is passed to the dialog.
import type { TaskType } from '../../common/task-types'
import type { TextPair } from '../../common/texts'
import type { Classify } from '../../common/types'

export interface BatchKind {
  label: TextPair
  /** The name of the batch in the notice. */
  batchLabel: TextPair
  listHeading: TextPair
  /** The class of files that the work accepts. Other files are not listed, and refused when they are dropped. */
  reads: Classify
  refusal: TextPair
  /** Whether the result takes the place of the subtitles that a recording has. */
  replacesSubtitles?: boolean
}

export const batchKinds = {
  translate: {
    label: ['sivu321', '翻译'],
    batchLabel: ['sivu490', '批量翻译'],
    listHeading: ['sivu554', '要翻译的文档'],
    reads: 'pdf',
    refusal: ['sivu2180', '当前任务仅支持 PDF 文件。'],
  },
  toMd: {
    label: ['sivu511', '转 Markdown'],
    batchLabel: ['sivu491', '转 Markdown'],
    listHeading: ['sivu555', '要转换的PDF'],
    reads: 'pdf',
    refusal: ['sivu2180', '当前任务仅支持 PDF 文件。'],
  },
  transcript: {
    label: ['sivu325', '转写'],
    batchLabel: ['sivu492', '批量转写'],
    listHeading: ['sivu556', '要转写的媒体文件'],
    reads: 'media',
    refusal: ['sivu2181', '当前转录任务仅支持音视频文件。'],
    replacesSubtitles: true,
  },
} satisfies Partial<Record<TaskType, BatchKind>>

export type BatchType = keyof typeof batchKinds
