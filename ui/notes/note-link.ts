// Links from other programs that create a note, or add to the one that was changed last:
// sivu://new?title=…&content=…, sivu://daily?content=…
import { generateObjectKey } from '../common/ids'
import type { Stores } from '../common/inject'
import { navigate } from '../common/navigate'
import { storeMessage } from '../common/texts'
import type { DeepLinkNavigation, NoteData } from '../common/types'
import { confirm } from '../kit'
import { session } from '../library'
import {
  buildMarkdownRichTextDocument,
  buildTitleHeading,
  type RichTextDocument,
  type RichTextNode,
  UNTITLED,
} from '../rich-text'
import { nameOfNote } from './note-name'

type Library = Pick<Stores, 'dataStore' | 'workspaceStore'>
type Params = DeepLinkNavigation['params']
type Mode = 'overwrite' | 'prepend' | 'append'

const NOTES_PAGE = '/sivu/notes'
const NOTE_ROUTES = new Set(['new', '/new', 'daily', '/daily', 'notes', '/notes', NOTES_PAGE])
/** When a link names several modes, the first one in this list applies. */
const MODES: Mode[] = ['overwrite', 'prepend', 'append']
const EDITOR_ID = 'deeplink'

export const isNoteRoute = (route: string) => NOTE_ROUTES.has(route.replace(/\/+$/, ''))

/** Throws when the workspace cannot be opened or the note cannot be stored. */
export async function followNoteLink({ route, params }: DeepLinkNavigation, library: Library) {
  const { dataStore } = library
  await enterProject(params.project?.trim(), library)
  const title = titleOf(params)
  const content = buildMarkdownRichTextDocument(await textOf(params), { title, mode: 'note' })
  const mode = MODES.find((one) => params[one] === 'true') ?? (route.includes('daily') ? 'append' : undefined)

  await session.flush() // Unsaved text in an editor may make its note the latest one.
  const [latest] = dataStore.noteData
  if (mode && latest) {
    if (mode === 'overwrite' && !(await confirmOverwrite(latest))) return
    const note = dataStore.noteData.find(({ noteId }) => noteId === latest.noteId) ?? latest
    await dataStore.updateNote(
      { ...note, content: withBody(note, content.content.slice(1), mode) },
      EDITOR_ID,
    )
  } else {
    const now = Date.now()
    const note = { noteId: generateObjectKey(), title, content, quotes: [], createTime: now, updateTime: now }
    await dataStore.updateNote(note, EDITOR_ID)
  }
  navigate(NOTES_PAGE, { state: { target: 'notes' } })
}

/** Switches to the workspace with this name. If there is none, the note goes into the current one. */
async function enterProject(name: string | undefined, { workspaceStore }: Library) {
  const workspace = name && workspaceStore.spaceList.find((one) => one.name === name)
  if (workspace && workspace.workspaceId !== workspaceStore.curWorkspace?.workspaceId)
    await workspaceStore.selectCurrentWorkspace(workspace)
}

const titleOf = ({ title = '', file = '' }: Params) =>
  title.trim() || file.trim().split('/').findLast(Boolean) || UNTITLED

async function textOf({ content = '', clipboard }: Params): Promise<string> {
  if (clipboard === undefined) return content
  try {
    const copied = await navigator.clipboard.readText()
    return copied.trim() ? copied : content
  } catch (error) {
    console.warn('Failed to read clipboard for deeplink note:', error)
    return content
  }
}

/** Asks the user, because any web page can open such a link, and the replaced text cannot be restored. */
const confirmOverwrite = (note: NoteData) =>
  confirm({
    title: storeMessage('sivu2504', '要替换这篇笔记的内容吗？'),
    text: storeMessage('sivu2505', '一个链接要替换“{{title}}”的全部内容，此操作无法撤销。', {
      title: nameOfNote(note),
    }),
    action: storeMessage('sivu290', '替换'),
  })

/** The note keeps its title in every mode. */
function withBody(note: NoteData, body: RichTextNode[], mode: Mode): RichTextDocument {
  const stored = note.content as Partial<RichTextDocument> | undefined
  const nodes = (stored?.type === 'doc' && stored.content) || []
  const ownTitle = nodes[0]?.type === 'titleHeading' ? nodes[0] : undefined
  const rest = ownTitle ? nodes.slice(1) : nodes
  const blocks = { overwrite: body, prepend: [...body, ...rest], append: [...rest, ...body] }[mode]
  return { type: 'doc', content: [ownTitle ?? buildTitleHeading(note.title), ...blocks] }
}
