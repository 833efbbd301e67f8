// Saves web pages as documents, one for each address. The host stores a copy of the page.
import { restoreError } from '../../../base/errors/coded-error'
import type { Sivu } from '../../common/host'
import { generateUUIDFromString } from '../../common/ids'
import type { LibraryFileRecord } from '../../common/types'
import type { Arrivals } from '../stores/arrivals'
import { currentWorkspace, importTarget, type LibraryLists } from '../stores/library-lists'

export class LinkImport {
  /** Running saves by workspace and address. One takes seconds, and users press the button again meanwhile. */
  readonly #saving = new Map<string, Promise<LibraryFileRecord>>()

  constructor(
    private readonly host: Sivu,
    private readonly lists: LibraryLists,
    private readonly arrivals: Arrivals,
  ) {}

  async add(address: string, folderId = '', title?: string): Promise<LibraryFileRecord> {
    const link = normalizeLink(address)
    const { workspaceId } = currentWorkspace(this.lists)
    const known = this.lists.files.value.find(
      (file) => file.link === link && file.workspaceId === workspaceId,
    )
    if (known) return known
    const key = `${workspaceId} ${link}`
    const saving = this.#saving.get(key) ?? this.#save(link, folderId, title)
    this.#saving.set(key, saving)
    try {
      return await saving
    } catch (error) {
      console.error('save link failed', error)
      throw error
    } finally {
      this.#saving.delete(key)
    }
  }

  async #save(link: string, folderId: string, title?: string): Promise<LibraryFileRecord> {
    const workspace = importTarget(this.lists)
    const answer = await this.host.file.saveLink(generateUUIDFromString(link), link)
    if (!isStored(answer)) throw restoreError(answer, 'linkNotSaved')
    const place = { folderId, workspaceId: workspace.workspaceId }
    const record = { ...answer, ...place, classify: 'link' as const, name: title || answer.name }
    await this.arrivals.add([record], workspace)
    return record
  }
}

const isStored = (
  answer: LibraryFileRecord | { success: false; error: string },
): answer is LibraryFileRecord => 'fileId' in answer && !!answer.fileId && !!answer.path

/** Returns the same text for all spellings of a web address, also without a scheme. Other texts are only trimmed. */
export function normalizeLink(address: string): string {
  const text = address.trim()
  const url = URL.parse(text) ?? URL.parse(`https://${text}`)
  return url && /^https?:$/.test(url.protocol) ? url.href : text
}
