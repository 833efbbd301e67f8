// The kinds of work that the batch dialog starts. A new kind is a row here and a form that is passed to the dialog.
import { textOf } from '../../../base/values'
import type { TaskType } from '../../common/task-types'
import type { TextPair } from '../../common/texts'
import type { Classify, LibraryFileRecord, OpenRecord } from '../../common/types'
import { MARKDOWN_NAME } from '../kinds/to-markdown'
import { outputNameOf } from '../kinds/transcript/output-name'

export interface BatchKind {
  label: TextPair
  /** The name of the batch in the notice. */
  batchLabel: TextPair
  listHeading: TextPair
  /** The class of files that the work accepts. Other files are not listed, and refused when they are dropped. */
  reads: Classify
  refusal: TextPair
  /** The name of the result that a task replaces, if any, in the output folder of a file outside the library. */
  resultName(file: LibraryFileRecord, config: OpenRecord): string | undefined
  /** For files that have a result already. The user is asked before the work is done again. */
  repeated: {
    /** Marks such a file in the list. */
    mark: TextPair
    title: TextPair
    /** Takes the number of files as `count`. */
    text: TextPair
    /** Shown instead if the work removes parts of a result that it doesn't make anew. */
    lossText?: TextPair
    action: TextPair
  }
}

export const batchKinds = {
  translate: {
    label: ['sivu321', '翻译'],
    batchLabel: ['sivu490', '批量翻译'],
    listHeading: ['sivu554', '要翻译的文档'],
    reads: 'pdf',
    refusal: ['sivu2180', '当前任务仅支持 PDF 文件。'],
    // Chosen pages are added to those that are translated already.
    resultName: (_file, { translateId, pageRange }) => (pageRange ? undefined : textOf(translateId)),
    repeated: {
      mark: ['sivu5452', '已翻译'],
      title: ['sivu5449', '再次翻译？'],
      text: ['sivu5451', '所选文件中有 {{count}} 个已译为该语言。再次翻译可能会产生费用。'],
      lossText: ['sivu5459', '此操作将替换已有译文，未选择的页面会恢复为原文。'],
      action: ['sivu750', '重新翻译'],
    },
  },
  toMd: {
    label: ['sivu511', '转 Markdown'],
    batchLabel: ['sivu491', '转 Markdown'],
    listHeading: ['sivu555', '要转换的PDF'],
    reads: 'pdf',
    refusal: ['sivu2180', '当前任务仅支持 PDF 文件。'],
    resultName: () => MARKDOWN_NAME,
    repeated: {
      mark: ['sivu5570', '已转换'],
      title: ['sivu5571', '再次转换？'],
      text: ['sivu5572', '所选文件中有 {{count}} 个已转换。再次转换会替换其 Markdown，包括您的修改。'],
      action: ['sivu535', '开始转 Markdown'],
    },
  },
  transcript: {
    label: ['sivu325', '转写'],
    batchLabel: ['sivu492', '批量转写'],
    listHeading: ['sivu556', '要转写的媒体文件'],
    reads: 'media',
    refusal: ['sivu2181', '当前转录任务仅支持音视频文件。'],
    resultName: ({ name }) => `${outputNameOf(name)}.json`,
    repeated: {
      mark: ['sivu5435', '已有字幕'],
      title: ['sivu5432', '替换已有字幕？'],
      text: ['sivu5434', '所选文件中有 {{count}} 个已有字幕。重新转写会将其替换，包括您的修改和译文。'],
      action: ['sivu455', '开始转写'],
    },
  },
} satisfies Partial<Record<TaskType, BatchKind>>

export type BatchType = keyof typeof batchKinds
