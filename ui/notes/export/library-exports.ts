// The exports in the menus of documents and folders. Each shows the user whether it succeeded, and never rejects.
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { type DataStore, reportExport, type WorkspaceSession, type WorkspaceStore } from '../../library'
import type { RichTextDocument } from '../../rich-text'
import { readTextEdits } from '../file/text-edits'
import { buildMarkdownWorkspaceFileExport } from './file-bundle'
import { buildWorkspaceFolderZipOptions } from './folder-zip'

export class LibraryExports {
  constructor(
    private readonly host: Pick<Sivu, 'file'>,
    /** Flushed before files are read, since an open editor may have newer text. */
    private readonly session: Pick<WorkspaceSession, 'flush'>,
    private readonly stores: { dataStore: DataStore; workspaceStore: WorkspaceStore },
  ) {}

  exportMarkdownWorkspaceFile(file: LibraryFileRecord, documentOverride?: RichTextDocument) {
    return reportExport(async () => {
      if (!documentOverride) await this.session.flush()
      const bundle = await buildMarkdownWorkspaceFileExport(this.host, file, documentOverride)
      return this.host.file.exportMarkdownBundle(bundle)
    })
  }

  /** Returns the edited text of a file, or undefined when it was never edited. */
  async readTextEdits(file: LibraryFileRecord, ownText: string): Promise<string | undefined> {
    await this.session.flush()
    return readTextEdits(this.host, file, ownText)
  }

  exportWorkspaceFolderToZip(folder: FolderRecord) {
    return reportExport(async () => {
      const { allFolderList } = this.stores.workspaceStore
      const { originFileData } = this.stores.dataStore
      await this.session.flush()
      const options = await buildWorkspaceFolderZipOptions(this.host, folder, allFolderList, originFileData)
      if (!options.entries.length) throw new Error(storeMessage('sivu1284', '当前文件夹没有可导出的文件'))
      return this.host.file.exportWorkspaceFolderZip(options)
    })
  }
}
