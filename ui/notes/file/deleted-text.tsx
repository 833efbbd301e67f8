/*
 * Shows a warning with two ways to keep the text of a deleted file: copy it, or save it as a new
 * document. Both write the document that is open in the editor in the file's own format, and close
 * the tab only after that worked. Saving goes through a temporary file that the store imports, and
 * the edited document is stored beside the new file with its own copies of the pictures.
 */
import { Alert, Button, Group } from '@mantine/core'
import { FileX2 } from 'lucide-react'
import { useState } from 'react'
import { textOf } from '../../../base/values'
import { readerAddress } from '../../common/addresses'
import { customEvents, eventBus } from '../../common/events'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { copyText, toast } from '../../kit'
import { CONTENT_PART } from '../../library'
import { navigateToReader } from '../../navigation'
import type { RichTextDocument, RichTextNode } from '../../rich-text'
import { copyPicture } from '../pictures'
import type { OpenTextFile } from './open-text-file'
import { resolveWorkspaceRichTextExportFormat } from './text-content'
import { writeText } from './text-edits'

interface DeletedTextProps {
  file: LibraryFileRecord
  text: OpenTextFile
}

/**
 * Shown above a text whose file was deleted elsewhere. The editor stays, because the user may be typing. The tab closes
 * when he has kept the text.
 */
export function DeletedText({ file, text }: DeletedTextProps) {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  const [isSaving, setSaving] = useState(false)
  const format = resolveWorkspaceRichTextExportFormat(file)
  const closeTab = () => eventBus.emit(customEvents.needChangeTab, [readerAddress(file)])
  const copy = async () => {
    // If copying fails the tab stays open, since it may hold the only copy of the text.
    if (await copyText(await writeText(text.document, format))) closeTab()
  }
  const save = async () => {
    setSaving(true)
    try {
      const bytes = new TextEncoder().encode(await writeText(text.document, format))
      const source = await host.file.saveTempFile(bytes, `${file.fileId}.${format}`)
      // Without a folder the id below is undefined, and the document is created outside any
      // folder.
      const folder = workspaceStore.getFolder(file.folderId ?? '') // It may have been deleted too.
      const created = await dataStore.createFile(source, folder?.folderId, {
        fileName: file.name,
        // Runs while the file is being created, because the copies of the pictures need the id of
        // the new record.
        storeParts: (created) => storeEdited(text.document, created, workspaceStore.curWorkspace?.path ?? ''),
      })
      // Comes after everything that could lose the text. An error before this line leaves the tab
      // open.
      closeTab()
      if (created) await navigateToReader(created)
    } catch (error) {
      console.error('A deleted text could not be saved as a new document:', error)
      toast.error(t('sivu243', '保存失败'), error)
      // Only a failure frees the button for another try. After success it stays busy, so a second
      // click can't create the document twice.
      setSaving(false)
    }
  }
  return (
    <Alert
      style={{ flex: 'none' }}
      radius={0}
      icon={<FileX2 size={16} />}
      title={t('sivu5456', '此文件已在别处被删除')}
    >
      <Group justify="space-between">
        {t('sivu5457', '它的文字还在这里，请在关闭标签页之前保留。')}
        <Group gap="xs">
          <Button size="xs" variant="default" onClick={copy}>
            {t('sivu619', '复制文本')}
          </Button>
          <Button size="xs" variant="filled" loading={isSaving} onClick={save}>
            {t('sivu5458', '存为新文档')}
          </Button>
        </Group>
      </Group>
    </Alert>
  )
}

/** Stores the text as it was edited beside its new file, which can't hold its pictures. The new document gets copies of them. */
async function storeEdited(
  document: RichTextDocument,
  { fileId, path, workspaceId }: LibraryFileRecord,
  library: string,
) {
  // Walks the whole tree and builds new nodes, so the document in the open editor is not changed.
  // A node for which no copy is returned keeps its attributes.
  const withOwnPictures = async (node: RichTextNode): Promise<RichTextNode> => {
    const absolutePath = await copyPicture(textOf(node.attrs?.absolutePath), fileId, [library])
    return {
      ...node,
      ...(absolutePath && { attrs: { ...node.attrs, absolutePath } }),
      ...(node.content && { content: await Promise.all(node.content.map(withOwnPictures)) }),
    }
  }
  const contents = await withOwnPictures(document)
  // Waits until all pictures are copied, so the stored text already names the new paths.
  await host.file.saveFileData(path, { fileName: CONTENT_PART, contents }, workspaceId)
}
