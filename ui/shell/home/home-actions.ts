// What the user can start from the home page. A new feature is a line here.
import { AudioLines, FileUp, Layers, Link, type LucideIcon } from 'lucide-react'
import type { Stores } from '../../common/inject'
import { navigate } from '../../common/navigate'
import type { TextPair } from '../../common/texts'
import { openBlankLinkTab } from '../../navigation'

/**
 * HomeScreen spreads its stores into this object and adds openBatchDialog, because the open state
 * of the dialog lives in that component.
 */
export interface HomeActionContext extends Stores {
  openBatchDialog(): void
}

/**
 * The texts stay pairs of key and Chinese wording, since this table is built on import, where the
 * useText hook cannot run.
 */
export interface HomeAction {
  icon: LucideIcon
  title: TextPair
  hint: TextPair
  run(context: HomeActionContext): unknown
}

export const homeActions: HomeAction[] = [
  {
    icon: FileUp,
    title: ['sivu119', '导入文档'],
    hint: ['sivu120', '支持文档、视频、音频等多种格式'],
    run: ({ dataStore }) => dataStore.selectFile(),
  },
  {
    icon: Link,
    title: ['sivu186', '打开网页'],
    hint: ['sivu1398', '输入网址即可开始浏览和保存网页内容'],
    run: openBlankLinkTab,
  },
  {
    icon: Layers,
    title: ['sivu121', '批量处理'],
    hint: ['sivu122', '批量翻译和格式转换处理'],
    // This first loads the dialog's code, so it may open with a delay or end in an error toast.
    run: ({ openBatchDialog }) => openBatchDialog(),
  },
  {
    icon: AudioLines,
    title: ['sivu123', '文本转语音'],
    hint: ['sivu124', '将文字转换为自然流畅的语音'],
    run: () => navigate('/sivu/tts'),
  },
]
