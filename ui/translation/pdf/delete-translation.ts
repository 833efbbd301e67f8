import type { DocumentPlace } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import type { TranslatesStore } from '../../library'

/** Removes the entry first and then the folder, so that no entry ever names files that are gone. */
export async function deletePdfTranslation(
  host: Pick<Sivu, 'file'>,
  translatesStore: Pick<TranslatesStore, 'change'>,
  { path, workspaceId }: DocumentPlace,
  translateId: string,
) {
  await translatesStore.change({ path, workspaceId }, (translates) => translates.delete(translateId))
  await host.file.deletePluginTranslate({ path, workspaceId }, translateId)
}
