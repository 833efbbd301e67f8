import type { GroupContext } from '../../host'
import type { FileDialog } from '../../platform'

/** A save dialog that returns `chosen`, where undefined means cancelled, and remembers how it was last shown. */
export class FakeSaveDialog {
  chosen: string | undefined
  shown: FileDialog | undefined

  /** The context of a request group that uses nothing but this dialog. */
  get context(): GroupContext {
    const save = async (dialog: FileDialog) => {
      this.shown = dialog
      return this.chosen
    }
    return { platform: { dialogs: { save } } } as unknown as GroupContext
  }
}
