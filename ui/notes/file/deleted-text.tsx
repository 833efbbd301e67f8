import { Button, EmptyState } from '@mantine/core'
import { FileX2 } from 'lucide-react'
import { useState } from 'react'
import { readerAddress } from '../../common/addresses'
import { customEvents, eventBus } from '../../common/events'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { copyText, toast } from '../../kit'
import { navigateToReader } from '../../navigation'
import type { RichTextDocument } from '../../rich-text'
import { resolveWorkspaceRichTextExportFormat } from './text-content'
import { writeText } from './text-edits'

interface DeletedTextProps {
  file: LibraryFileRecord
  document: RichTextDocument
}

/** Shown in place of a text whose file was deleted elsewhere. The tab closes when the user has kept the text. */
export function DeletedText({ file, document }: DeletedTextProps) {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  const [isSaving, setSaving] = useState(false)
  const format = resolveWorkspaceRichTextExportFormat(file)
  const closeTab = () => eventBus.emit(customEvents.needChangeTab, [readerAddress(file)])
  const copy = async () => {
    if (await copyText(await writeText(document, format))) closeTab()
  }
  const save = async () => {
    setSaving(true)
    try {
      const bytes = new TextEncoder().encode(await writeText(document, format))
      const source = await host.file.saveTempFile(bytes, `${file.fileId}.${format}`)
      const folder = workspaceStore.getFolder(file.folderId ?? '') // It may have been deleted too.
      const created = await dataStore.createFile(source, folder?.folderId, { fileName: file.name })
      closeTab()
      if (created) await navigateToReader(created)
    } catch (error) {
      console.error('A deleted text could not be saved as a new document:', error)
      toast.error(t('sivu243', '保存失败'), error)
      setSaving(false)
    }
  }
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<FileX2 size={32} />}
      title={t('sivu5456', '此文件已在别处被删除')}
      description={t('sivu5457', '它的文字还在这里，请在关闭标签页之前保留。')}
    >
      <EmptyState.Actions>
        <Button variant="filled" loading={isSaving} onClick={save}>
          {t('sivu5458', '存为新文档')}
        </Button>
        <Button variant="default" onClick={copy}>
          {t('sivu619', '复制文本')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
