// Stores the passages of a document that were translated in the quick-translate window, newest first. Both windows
// change the list, so each change starts from the stored one.
import { JobLimit } from '../../../base/job-limit'
import type { DocumentPlace, OpenRecord } from '../../../bridge/records'
import { host } from '../../common/host'

/** Stored lists may come from a copied library, so readers check each field. */
export type TranslateHistoryEntry = Partial<
  Record<'time' | 'pageLabel' | 'origin' | 'target' | 'type' | 'annotation', unknown>
>

const queue = new JobLimit(1)

export const readHistory = ({ path, workspaceId }: DocumentPlace): Promise<OpenRecord[]> =>
  host.file.getTranslateWords(path, workspaceId)

/** Changes the stored list and returns it. Throws, and writes nothing, when the list cannot be read. */
export const changeHistory = (document: DocumentPlace, change: (entries: OpenRecord[]) => OpenRecord[]) =>
  queue.run(async () => {
    const history = change(await readHistory(document))
    await host.file.saveTranslateWords(history, document.path, document.workspaceId)
    return history
  })
