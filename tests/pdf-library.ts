// Writes a library with documents and their side files, as an earlier run of the application would have left it.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { LibraryFileRecord } from '../bridge/records'

/**
 * The field with the content (`pdf` here, `epub`, `media`, `docx` or `text` in the others) is what
 * tells the kinds apart, so a new kind needs a field of its own and a case in `contentOf`.
 */
export interface StoredDocument {
  /** Also its title in the library. */
  name: string
  pdf: Buffer
  /**
   * An empty array still writes a file. Leave the field out to have none.
   */
  annotations?: object[]
  /** Other files beside it, such as the transcript, by their names without ".json". */
  parts?: Record<string, unknown>
  /** Replaces fields of its record in the library's list. */
  record?: Partial<LibraryFileRecord>
}

export interface StoredBook extends Omit<StoredDocument, 'pdf'> {
  epub: Buffer
  /**
   * Stored as the side file "translates.json", in place of an entry of that name in `parts`.
   */
  translates?: [key: string, texts: { text: string }[]][]
}

export interface StoredRecording extends Omit<StoredDocument, 'pdf'> {
  media: Buffer
  /** ".mp4" by default. */
  ext?: string
}

export interface StoredWordFile extends Omit<StoredDocument, 'pdf'> {
  docx: Buffer
}

export interface StoredText extends Omit<StoredDocument, 'pdf'> {
  text: string
  /** "md" by default. */
  classify?: 'md' | 'link'
}

export type AnyStoredDocument = StoredDocument | StoredBook | StoredRecording | StoredWordFile | StoredText

/** A PDF of `tests/fixtures`, by its name without the extension. */
export const fixturePdf = (name: string): StoredDocument => ({
  name,
  pdf: readFileSync(join(import.meta.dirname, `fixtures/${name}.pdf`)),
})

/**
 * The name also serves as the id and the folder, so names have to be unique: two documents of one
 * kind would overwrite each other's files, and two of different kinds would share an id.
 */
export function writeLibrary(userData: string, documents: AnyStoredDocument[]) {
  const library = join(userData, 'Sivu.library')
  // Buffers are written as they are and everything else as JSON, so plain text has to arrive as a
  // Buffer or it would end up in quotes.
  const write = (path: string, content: Buffer | unknown) => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, Buffer.isBuffer(content) ? content : JSON.stringify(content))
  }
  const time = new Date().toISOString()
  const records = documents.map((document) => {
    const { name, annotations, record } = document
    const { classify, ext, bytes, parts } = contentOf(document)
    // Relative to the library in spite of the leading slash, such as "/pdf/Lenses/Lenses.pdf".
    // `join` puts it below the library's folder.
    const path = `/${classify}/${name}/${name}${ext}`
    write(join(library, path), bytes)
    if (annotations) write(join(library, classify, name, 'annotations.json'), annotations)
    // Written after the annotations, so a part called "annotations" would replace them.
    for (const [part, content] of Object.entries(parts))
      write(join(library, classify, name, `${part}.json`), content)
    return {
      fileId: name,
      name,
      path,
      ext,
      classify,
      size: bytes.length,
      workspaceId: 'bench',
      folderId: '',
      tags: [],
      cTime: time,
      stat: { birthtime: time, mtime: time },
      ...record,
    }
  })
  write(join(library, 'file.json'), records)
  // The id has to equal the `workspaceId` of the records above.
  write(join(userData, 'SivuData/workspace/workspace.json'), [
    { workspaceId: 'bench', name: 'Bench', path: library, icon: '', describe: '', isCurrent: true },
  ])
}

function contentOf(document: AnyStoredDocument) {
  const { parts = {} } = document
  if ('pdf' in document) return { classify: 'pdf', ext: '.pdf', bytes: document.pdf, parts }
  if ('docx' in document) return { classify: 'document', ext: '.docx', bytes: document.docx, parts }
  if ('media' in document) {
    const { media, ext = '.mp4' } = document
    return { classify: 'media', ext, bytes: media, parts }
  }
  if ('text' in document) {
    const { text, classify = 'md' } = document
    return { classify, ext: classify === 'md' ? '.md' : '.mhtml', bytes: Buffer.from(text), parts }
  }
  // What has none of the other fields is a book.
  const { epub, translates } = document
  return { classify: 'epub', ext: '.epub', bytes: epub, parts: translates ? { ...parts, translates } : parts }
}

const COLORS = ['#ffd400', '#ff6666', '#5fb236', '#2ea8e5', '#a28ae5']
/**
 * "highlight" is listed twice, so two of seven marks are highlights. With five colours, kind and
 * colour repeat together only after 35 marks.
 */
const KINDS = ['highlight', 'ink', 'note', 'image', 'text', 'underline', 'highlight'] as const
const LINE = 15 // points
/** One grey pixel. Drawing real pictures would only falsify what is measured. */
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='

/** Returns annotations of all kinds in turn, spread evenly over the first pages. */
export function makeAnnotations(fileId: string, count: number, pageCount: number): object[] {
  return Array.from({ length: count }, (_, index) => {
    const type = KINDS[index % KINDS.length] as (typeof KINDS)[number]
    // Stays below `pageCount`, as `index` is below `count`. Ten marks on four pages give the pages
    // 0, 0, 0, 1, 1, 2, 2, 2, 3, 3.
    const pageIndex = Math.floor((index * pageCount) / count)
    // A page gets at most this many marks in a row, so no two of them share a place.
    const place = index % Math.ceil(count / pageCount)
    // Scatters the marks with x from 60 to 359 and y from 780 down to 101. Place 4, for example,
    // gives 60 + 332 % 300 = 92 and 780 - 124 = 656.
    const [x, y] = [60 + ((place * 83) % 300), 780 - ((place * 31) % 680)]
    const isPicture = type === 'ink' || type === 'image'
    return {
      id: `MARK${index}`,
      type,
      fileId,
      position: { pageIndex, ...shapeOf(type, x, y) },
      color: COLORS[index % COLORS.length],
      pageLabel: String(pageIndex + 1),
      authorName: '',
      tags: [],
      sortIndex: `${padded(pageIndex, 5)}|${padded(index, 6)}|${padded(842 - y, 5)}`,
      text: isPicture || type === 'note' ? '' : `Marked words ${index}`,
      comment: index % 5 ? '' : 'What a reader thinks of it',
      dateCreated: '2026-01-01T10:00:00.000Z',
      dateModified: '2026-01-01T10:00:00.000Z',
      ...(isPicture && { image: PICTURE }),
    }
  })
}

/**
 * Zeros in front make the parts of a sort index compare as text in the order of their numbers:
 * "00002" comes before "00010", while "2" would come after "10".
 */
const padded = (value: number, width: number) => String(value).padStart(width, '0')

function shapeOf(type: (typeof KINDS)[number], x: number, y: number): object {
  if (type === 'ink') {
    // A wave of 120 points, flattened to x and y in turn, as 240 numbers in one path.
    const path = Array.from({ length: 120 }, (_, step) => [x + step, y + 12 * Math.sin(step / 8)]).flat()
    return { width: 2, paths: [path] }
  }
  if (type === 'note') return { rects: [[x, y, x + 22, y + 22]] }
  if (type === 'text') return { rects: [[x, y, x + 120, y + 18]], fontSize: 12, rotation: 0 }
  if (type === 'image') return { rects: [[x, y - 60, x + 150, y]] }
  // Highlights and underlines cover three lines, downwards from y. For y = 780 they span 769 to
  // 780, 754 to 765 and 739 to 750.
  return { rects: [0, 1, 2].map((line) => [x, y - 11 - line * LINE, x + 170, y - line * LINE]) }
}
