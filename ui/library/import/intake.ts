// Turns a file on the disk into a complete record: the host copies the file, and the window draws its cover and creates
// the document that the editor of Markdown files works on. The callers add the record to the list.

import { decodeText } from '../../../base/decode-text'
import { isHttpUrl } from '../../common/addresses'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord, WorkspaceRecord } from '../../common/types'
import { trackAction } from '../../common/usage'
import { storeMarkdownContent } from './markdown-content'

export interface ImportOptions {
  /** Replaces the file's own name. */
  fileName?: string
  /** For media: a web address or a path. */
  coverUrl?: string
  /** Where the file came from. */
  link?: string
  templateId?: string
}

export interface NewDocumentOptions extends ImportOptions {
  /** Stores further data beside the document before it is listed. When this rejects, the document is deleted. */
  storeParts?(file: LibraryFileRecord): Promise<unknown>
}

export class Intake {
  /** The last cover that is being drawn. Covers are drawn one after the other, so that the window stays responsive. */
  #drawing: Promise<unknown> = Promise.resolve()

  constructor(private readonly host: Sivu) {}

  /** `id` becomes the id of the document unless it is taken. The host's progress messages carry it. */
  async store(path: string, id: string, workspace: WorkspaceRecord, options: ImportOptions = {}) {
    trackAction(this.host, 'Create File')
    const { fileName, coverUrl, link, templateId } = options
    const { name: worspaceName, workspaceId } = workspace
    const reply = await this.host.file.saveFile(path, id, { fileName, coverUrl, worspaceName, workspaceId })
    if (!reply.metadata) throw new Error(storeMessage('sivu1377', '创建文件失败'))
    const record: LibraryFileRecord = {
      ...reply.metadata,
      workspaceId,
      coverUrl: reply.coverUrl || (coverUrl && !isHttpUrl(coverUrl) ? coverUrl : ''),
      ...(link && { link }),
      ...(templateId && { templateId }),
    }
    if (record.classify === 'md') return this.withContent(record, { cover: true })
    return this.withCover(record, reply.fileBuffer)
  }

  /** Draws the cover of a DOCX file. The host makes the covers of other kinds and sends no bytes for them. */
  async withCover(record: LibraryFileRecord, bytes?: Uint8Array): Promise<LibraryFileRecord> {
    if (record.classify !== 'document' || !bytes) return record
    return this.#cover(record, async () => {
      const { getDocxCover } = await import('./covers/docx-cover')
      return getDocxCover(bytes as Uint8Array<ArrayBuffer>)
    })
  }

  /**
   * Creates the document that the reader of a Markdown, text or JSON file edits, and a cover when asked for. A failure
   * is only logged: the reader creates a missing document when it first opens the file.
   */
  async withContent(record: LibraryFileRecord, { cover = false } = {}): Promise<LibraryFileRecord> {
    if (record.classify !== 'md') return record
    let complete = record
    try {
      const text = await this.#readText(record)
      if (cover && text.trim()) complete = await this.#withPageCover(record, text)
      const { parseData } = await this.storeContent(record, text)
      complete = { ...complete, parseData }
    } catch (error) {
      console.error('The content of a text file was not stored:', record.path, error)
    }
    return complete
  }

  async storeContent(record: LibraryFileRecord, text?: string) {
    return storeMarkdownContent(this.host, record, text ?? (await this.#readText(record)))
  }

  #withPageCover(record: LibraryFileRecord, text: string) {
    return this.#cover(record, async () => {
      const { getMdCover } = await import('./covers/markdown-cover')
      return getMdCover(record.ext === '.md' ? text : toCodeBlock(text))
    })
  }

  /**
   * Reads the copy in the record's own workspace, since the user may have switched to another one. Returns an empty
   * text when there is none.
   */
  async #readText({ path, workspaceId }: LibraryFileRecord): Promise<string> {
    const bytes = await this.host.file.readFileUint8(path, false, workspaceId)
    return decodeText(bytes ?? new Uint8Array())
  }

  /** Returns the record unchanged when no cover can be made: an import must not fail because of it. */
  async #cover(record: LibraryFileRecord, draw: () => Promise<string>): Promise<LibraryFileRecord> {
    const { fileId, classify, path, workspaceId } = record
    const drawing = this.#drawing.then(draw)
    this.#drawing = drawing.catch(() => {})
    try {
      const coverUrl = await this.host.file.saveFileCover(path, await drawing, workspaceId)
      return coverUrl ? { ...record, coverUrl } : record
    } catch (error) {
      console.error('[CreateFile][cover-failed]', { fileId, classify, path, error })
      return record
    }
  }
}

const MAX_COVER_CHARS = 10_000 // A long file would take a moment, and more is never on its cover.

/** Plain text and JSON keep their lines on the cover, and a "#" at the start of a line makes no heading. */
const toCodeBlock = (text: string) => text.slice(0, MAX_COVER_CHARS).replace(/^/gm, '    ')
