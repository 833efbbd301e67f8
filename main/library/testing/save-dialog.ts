import type { GroupContext } from '../../host'
import type { FileDialog } from '../../platform'

/** A save dialog that answers `chosen` (undefined cancels) and remembers how it was last shown. */
export class FakeSaveDialog {
  chosen: string | undefined
  shown: FileDialog | undefined

  /** For a request group that needs nothing else of the platform. */
  get context(): GroupContext {
    const save = async (dialog: FileDialog) => {
      this.shown = dialog
      return this.chosen
    }
    return { platform: { dialogs: { save } } } as unknown as GroupContext
  }
}
