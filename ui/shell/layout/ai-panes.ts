// The panes that the panel beside a document offers. A new pane is an entry here; without any entry there is no panel.
import { Captions, FileText, History, type LucideIcon, MessageCircle, PenLine } from 'lucide-react'
import type { ComponentType } from 'react'
import { ChatPane } from '../../chat/pane'
import { customEvents, type EventName } from '../../common/events'
import type { Stores } from '../../common/inject'
import { hasParseResult } from '../../common/parse-result'
import type { TextPair } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { hasSubtitles, SubtitlePane } from '../../media/subtitle-panel/pane'
import { NotePane } from '../../notes/pane'
import { ParsedPane } from '../../notes/parsed/pane'
import { TranslateHistoryPane } from '../../translation'

export interface AIPane {
  name: string
  text: TextPair
  icon: LucideIcon
  /** The component stays mounted while other panes are shown. */
  component: ComponentType<{ file?: LibraryFileRecord }>
  /** Whether the pane is offered for the document, or without one. By default it always is. */
  isOffered?(file: LibraryFileRecord | undefined, stores: Stores): boolean
  /** Events that bring the pane to the front. */
  shownOn?: EventName[]
}

/** The panes in the order of their tabs. */
export const aiPanes: AIPane[] = [
  {
    name: 'chat',
    text: ['sivu758', '对话'],
    icon: MessageCircle,
    component: ChatPane,
    shownOn: [customEvents.addContext],
  },
  {
    name: 'translate',
    text: ['sivu694', '翻译历史'],
    icon: History,
    component: TranslateHistoryPane,
    isOffered: (file) => file?.classify === 'pdf',
  },
  {
    name: 'note',
    text: ['sivu125', '笔记'],
    icon: PenLine,
    component: NotePane,
    shownOn: [customEvents.insertContent],
  },
  {
    name: 'md',
    text: ['sivu759', 'MD文件'],
    icon: FileText,
    component: ParsedPane,
    isOffered: hasParseResult,
    shownOn: [customEvents.updateParsePDF],
  },
  {
    name: 'subtitle',
    text: ['sivu609', '字幕'],
    icon: Captions,
    component: SubtitlePane,
    isOffered: hasSubtitles,
    shownOn: [customEvents.openMediaSubtitlePanel],
  },
]
