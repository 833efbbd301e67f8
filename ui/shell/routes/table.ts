// The pages of the window. A new page is a line here.
import {
  ClipboardList,
  House,
  Library,
  type LucideIcon,
  MessageCircle,
  NotebookPen,
  Trash2,
} from 'lucide-react'
import type { TextKey } from '../../common/texts'
import { PageCode } from '../../kit'
import { HomeScreen } from '../home/home-screen'

export interface AppRoute {
  /** Relative to the parent; ":name" is a parameter. */
  path: string
  component?: PageCode
  /** The key of a text, or a plain word. */
  title?: TextKey | (string & {})
  icon?: LucideIcon
  /** Menu pages share one tab of the title bar. */
  isMenu?: boolean
  /** Listed in the sidebar's main menu. */
  navMain?: boolean
  /** The kind of tab in which the page opens. */
  target?: string
  /** Whether the page stays mounted while others are shown. True by default. */
  cache?: boolean
  /** The address to which the route's own address redirects. */
  redirect?: string
  children?: AppRoute[]
}

const homePage = new PageCode(async () => HomeScreen) // Imported directly, since nearly every start begins with it.
const chatPage = new PageCode(async () => (await import('../../chat/page/chat-page')).AIChatPage)
const notesPage = new PageCode(async () => (await import('../../notes/page/notes-page')).NotesPage)
const tasksPage = new PageCode(async () => (await import('../../tasks/page/batch-tasks-page')).BatchTasksPage)
const textFilePage = new PageCode(
  async () => (await import('../../notes/file/markdown-reader')).MarkdownReader,
)
const wikiPage = new PageCode(async () => (await import('../../wiki/workbench/wiki-page')).WikiPage)
const trashPage = new PageCode(async () => (await import('../../library/trash')).TrashPage)
const arxivPage = new PageCode(async () => (await import('../../arxiv/page/arxiv-page')).ArxivPage)
const speechPage = new PageCode(async () => (await import('../../tts/page/speech-page')).TTSPanel)
const linkPage = new PageCode(async () => (await import('../../readers/web/link-reader')).LinkReader)
const epubPage = new PageCode(async () => (await import('../../readers/epub/epub-reader')).EpubReader)
const docPage = new PageCode(async () => (await import('../../readers/docx/doc-reader')).DocReader)
const mediaPage = new PageCode(async () => (await import('../../media/player/media-reader')).MediaReader)
const pdfPage = new PageCode(
  async () => (await import('../../reader/page/pdf-reader')).PDFReader,
  async () => (await import('../../reader/page/document/open-document')).firstFrameLoaded,
)

/** If two routes match an address, the first one is used. */
export const mainRoutes: AppRoute[] = [
  {
    path: 'home',
    component: homePage,
    title: 'sivu187',
    icon: House,
    isMenu: true,
    navMain: true,
    target: 'home',
  },
  { path: 'home/:folderId', component: homePage, isMenu: true, target: 'homeFolder' },
  {
    path: 'ai-chat',
    component: chatPage,
    title: 'sivu188',
    icon: MessageCircle,
    isMenu: true,
    navMain: true,
    target: 'aiChat',
  },
  {
    path: 'notes',
    component: notesPage,
    title: 'sivu125',
    icon: NotebookPen,
    isMenu: true,
    navMain: true,
    target: 'notes',
  },
  { path: 'wiki', component: wikiPage, title: 'Wiki', icon: Library, target: 'wiki' },
  { path: 'wiki/:wikiId', component: wikiPage, title: 'Wiki', icon: Library, target: 'wiki' },
  { path: 'wiki/:wikiId/:pageId', component: wikiPage, title: 'Wiki', icon: Library, target: 'wiki' },
  {
    path: 'batch-tasks',
    component: tasksPage,
    title: 'sivu189',
    icon: ClipboardList,
    isMenu: true,
    navMain: true,
    target: 'batchTasks',
  },
  {
    path: 'trash',
    component: trashPage,
    title: 'sivu190',
    icon: Trash2,
    isMenu: true,
    navMain: true,
    target: 'trash',
  },
  { path: 'rss/:subscriptionId', component: arxivPage, isMenu: true, target: 'rss' },
  { path: 'document-reader/:fileId', component: docPage, target: 'docReader' },
  { path: 'pdf-reader/:fileId', component: pdfPage, target: 'pdf-reader' },
  { path: 'link-reader/:fileId', component: linkPage, target: 'linkReader' },
  { path: 'epub-reader/:fileId', component: epubPage, target: 'epubReader' },
  { path: 'media-reader/:fileId', component: mediaPage, target: 'MediaReader' },
  { path: 'md-reader/:fileId', component: textFilePage, target: 'mdReader' },
  { path: 'tts', component: speechPage, title: 'sivu123', isMenu: true, target: 'ttsPage' },
]
