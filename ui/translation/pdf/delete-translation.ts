import type { DocumentPlace } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import type { TranslatesStore } from '../../library'

/** Deletes a PDF translation: first its entry and then its folder, so that no entry ever names missing files. */
export async function deletePdfTranslation(
  host: Pick<Sivu, 'file'>,
  translatesStore: Pick<TranslatesStore, 'change'>,
  { path, workspaceId }: DocumentPlace,
  translateId: string,
) {
  await translatesStore.change({ path, workspaceId }, (translates) => translates.delete(translateId))
  await host.file.deletePluginTranslate({ path, workspaceId }, translateId)
}
