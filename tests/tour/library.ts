// A library in which every feature has been used. All content is English and differs from the texts of the interface, so that
// the tour finds texts which don't follow the interface language.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { FolderRecord, LibraryFileRecord, NoteData, Tag, TrashEntry } from '../../bridge/records'
import { makeZip } from '../../main/library/testing/fixtures'
import type { Conversation } from '../../ui/chat'
import type { FileTaskState } from '../../ui/common/task-types'
import { sampleWiki } from '../../ui/dev/sample-wiki'
import { buildTitleHeading } from '../../ui/rich-text'
import { makeBook, paragraphs } from '../books/make-book'
import { makeRecording, makeTranscript } from '../media/make-recording'
import { type AnyStoredDocument, fixturePdf, makeAnnotations, writeLibrary } from '../pdf-library'
import { WIKI_FILE } from '../wiki-library'
import { docxEntries, styledParagraph } from '../word-files'

/**
 * Read once, so that all records share one moment and differ only by the offsets given below.
 */
const NOW = Date.now()
const HOUR_MS = 3_600_000
/**
 * The lines spoken in the transcript that two of the recordings share.
 */
const CUES = [
  'The glass plate splits the beam.',
  'Each half runs home.',
  'They meet, and make bright fringes.',
]

/**
 * Gives "folder-0" and "folder-1", both at the top level as `pid` is empty. Only the first is a
 * favourite, and the paper is filed there.
 */
const folders = ['Optics of slow light', 'Novels for the train'].map((name, index) => ({
  folderId: `folder-${index}`,
  pid: '',
  name,
  level: 0,
  worspacePath: '',
  workspaceId: 'bench',
  cTime: NOW - index,
  isFavorate: index === 0,
  favorateTime: NOW,
})) satisfies FolderRecord[]

/**
 * The text serves as the id too, so records refer to a tag by its words, such as "to cite".
 */
const tags = ['to cite', 'bedside'].map((text, index) => ({
  uuid: text,
  text,
  color: ['#fadec9', '#d3e5ef'][index],
  cTime: NOW,
})) satisfies Tag[]

/** `site` is the address of a page that the stored link opens. */
export async function fillLibrary(userData: string, site: string) {
  // The documents are written first, then the lists, each as a JSON file of its own.
  const documents = await makeDocuments(site)
  writeLibrary(userData, documents)
  // Each key becomes a file name: `folder` ends up in `Sivu.library/folder.json`. The tasks are
  // stored as pairs of id and task, the form from which a Map can be built.
  const lists = {
    folder: folders,
    tags,
    noteData: notes,
    conversations,
    trash: trashed,
    batchTasks: tasks.map((task) => [task.batchId, task]),
  }
  for (const [name, list] of Object.entries(lists)) writeJson(userData, `Sivu.library/${name}.json`, list)
  writeJson(userData, WIKI_FILE, sampleWiki({ questionCount: 12 }))
}

/**
 * Creates missing folders on the way and replaces a file that is already there.
 */
function writeJson(userData: string, path: string, content: unknown) {
  const target = join(userData, path)
  mkdirSync(dirname(target), { recursive: true })
  writeFileSync(target, JSON.stringify(content))
}

/**
 * Covers a paper, a book, a Word file, a plain text, a link and three recordings. Only the paper
 * has annotations, a history and a chat of its own. The last recording gets no transcript, so the
 * tour also meets one without subtitles.
 */
async function makeDocuments(site: string): Promise<AnyStoredDocument[]> {
  // Must match the name of the paper and the part "extracted/content-list" below, since the record
  // points to that file by its path.
  const extracted = '/pdf/On Ether/extracted'
  const transcript = { transcriptInfo: makeTranscript(CUES) }
  return [
    {
      name: 'On Ether',
      pdf: fixturePdf('paper').pdf,
      annotations: makeAnnotations('On Ether', 14, 2),
      parts: {
        'extracted/content-list': [
          { type: 'text', text: 'On Ether', text_level: 1, page_idx: 0, bbox: [80, 80, 500, 120] },
          { type: 'text', text: 'Light needs no carrier.', page_idx: 0, bbox: [80, 140, 500, 160] },
        ],
        'translate-history': [historyEntry],
        conversations: [{ ...conversations[0], chatId: 'of-paper', fileId: 'On Ether' }],
      },
      record: {
        folderId: 'folder-0',
        tags: ['to cite'],
        isFavorate: true,
        favorateTime: NOW,
        parseData: { contentPath: `${extracted}/content-list.json`, extractedPath: extracted },
      },
    },
    {
      name: 'Ninety-one Steps',
      epub: await makeBook({ chapters: [paragraphs('A', 9), paragraphs('B', 9)] }),
    },
    { name: 'Sightings', docx: await makeWordFile() },
    { name: 'Reading List', text: '# Reading List\n\nThree books about lighthouses.' },
    { name: 'Whales', classify: 'link', text: '', record: { link: site } },
    { name: 'Michelson at Home', media: makeRecording({ seconds: 6 }), parts: transcript },
    {
      name: 'Radio Essay',
      ext: '.mp3',
      parts: transcript,
      media: makeRecording({ seconds: 6, ext: '.mp3', hasPicture: false }),
    },
    { name: 'Silent Film', media: makeRecording({ seconds: 2 }) },
  ]
}

/**
 * A translated passage of the paper. `pageLabel` counts from 1 and `pageIndex` from 0, so both
 * mean the first page.
 */
const historyEntry = {
  time: new Date(NOW).toISOString(),
  pageLabel: 1,
  type: 'translate',
  origin: 'Light needs no carrier.',
  target: 'La lumière se passe de support.',
  annotation: { position: { pageIndex: 0, rects: [[80, 600, 300, 612]] } },
}

/**
 * Zips the file in a temporary folder because `makeZip` writes to a path. The bytes are read
 * before `finally` removes the folder, which happens even when zipping fails.
 */
async function makeWordFile(): Promise<Buffer> {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-tour-'))
  try {
    const path = join(folder, 'sightings.docx')
    await makeZip(path, docxEntries(['Humpback: two', 'Fin: nine'].map(styledParagraph).join(''), '334455'))
    return readFileSync(path)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/**
 * A paragraph with a single text, in the nested form that the content of a note has.
 */
const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })

/**
 * The second note is an hour older than the first, so sorting by time has a definite result. The
 * title is stored twice, as a field and as the heading that opens the content.
 */
const notes: NoteData[] = ['Why fringes move', 'Words for fog'].map((title, index) => ({
  noteId: `note-${index}`,
  title,
  createTime: NOW - index * HOUR_MS,
  updateTime: NOW - index * HOUR_MS,
  workspaceId: 'bench',
  quotes: [],
  content: {
    type: 'doc',
    content: [buildTitleHeading(title), paragraph('The plate turns with the Earth.')],
  },
}))

/**
 * Holds bold text, a table, a code block and a formula, so that one answer shows each kind of
 * formatting.
 */
const ANSWER = `**Two** things matter:

| Whale | Sighted |
|-------|---------|
| Fin   | twice   |

\`\`\`ts
const beam = split(light)
\`\`\`

$$v = \\frac{c}{n}$$`

/**
 * The outline is wrapped in a Markdown code block, as the answer to the request for a mind map.
 */
const MIND_MAP = '```markdown\n# Fringes\n## Causes\n- Path length\n## Uses\n- Rulers\n```'

/**
 * One chat with two questions and their answers. The first answer also has reasoning and two
 * steps, one completed and one failed. The paper gets a copy under another `chatId`, so the two
 * don't share an id.
 */
const conversations = [
  {
    chatId: 'fringes',
    name: 'What are fringes for',
    updateTime: new Date(NOW),
    contexts: [],
    chatMessages: [
      { role: 'user', messageId: '1', content: 'What are fringes for?', timestamp: new Date(NOW - HOUR_MS) },
      {
        role: 'assistant',
        messageId: '2',
        content: ANSWER,
        timestamp: new Date(NOW - HOUR_MS),
        reasoning: 'The reader asks about interference.',
        taskSteps: [
          { id: 'a', kind: 'todo', name: 'Find the chapter on fringes', status: 'completed' },
          { id: 'b', kind: 'subagent', name: 'document-qa', status: 'error' },
        ],
      },
      { role: 'user', messageId: '3', content: 'Draw a mind map', timestamp: new Date(NOW) },
      { role: 'assistant', messageId: '4', content: MIND_MAP, timestamp: new Date(NOW) },
    ],
  },
] satisfies Conversation[]

/**
 * The record that the trash keeps of a deleted file. It isn't among the documents, and its
 * `folderId` is empty, so it belongs to no folder.
 */
const trashedFile: LibraryFileRecord = {
  fileId: 'gone',
  name: 'Old Almanac',
  path: '/pdf/gone/gone.pdf',
  ext: '.pdf',
  classify: 'pdf',
  workspaceId: 'bench',
  folderId: '',
  size: 2_400_000,
  cTime: NOW,
}

/**
 * One file and one folder. The folder borrows the fields of `folders[1]` but takes its own id and
 * name, or it would be confused with the folder that still exists.
 */
const trashed: TrashEntry[] = [
  {
    id: 'gone',
    classify: 'pdf',
    name: 'Old Almanac',
    cTime: NOW,
    workspaceId: 'bench',
    tags: ['bedside'],
    originalData: trashedFile,
  },
  {
    id: 'shelf',
    classify: 'folders',
    name: 'Empty Shelf',
    cTime: NOW,
    workspaceId: 'bench',
    originalData: { ...folders[1], folderId: 'shelf', name: 'Empty Shelf' } as FolderRecord,
    folders: [],
    files: [],
  },
]

/**
 * Makes a completed translation unless `fields` says otherwise. The fields come last and replace
 * whole values: a task with `config: { voiceName: 'slt' }` loses `targetLang` and `pluginName`.
 * The id is also the file name in `fileData`, while `fileId` stays that of the paper.
 */
const task = (batchId: string, fields: Partial<FileTaskState>): FileTaskState => ({
  batchId,
  fileId: 'On Ether',
  status: 'completed',
  progress: 100,
  taskType: 'translate',
  createdAt: NOW - HOUR_MS,
  updatedAt: NOW,
  config: { targetLang: 'ja', pluginName: 'Echo' },
  fileData: { name: batchId, classify: 'pdf', size: 1_234_567 },
  ...fields,
})

/**
 * The fields of a task that stopped at 30 percent, to be spread into `task`.
 */
const failed = (taskType: string, errorMessage: string): Partial<FileTaskState> => ({
  taskType,
  status: 'failed',
  progress: 30,
  result: { errorMessage },
})

/**
 * Four tasks are completed, each of another type, two have failed with different kinds of message,
 * and one is paused at 42 percent.
 */
const tasks = [
  task('Ether in Japanese', {}),
  task('Ether as plain text', { taskType: 'toMd' }),
  task('Steps read aloud', { taskType: 'tts', config: { voiceName: 'slt' } }),
  task('Essay in words', { taskType: 'transcript' }),
  task('Stopped halfway', { ...failed('translate', 'sivu1193') }),
  task('Lost talk', { ...failed('linkParse', 'HTTP 404') }),
  task('Left standing', { status: 'paused', progress: 42 }),
]
