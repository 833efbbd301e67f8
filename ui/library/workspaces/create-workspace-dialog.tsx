import { Button, Group, Text } from '@mantine/core'
import { type FormEvent, useState } from 'react'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { FolderIcons } from './icon-tables'
import { useWorkspaceActions, type WorkspaceDraft } from './workspace-actions'
import { WorkspaceFields } from './workspace-fields'

interface CreateWorkspaceDialogProps {
  opened: boolean
  onClose(): void
  /** The new workspace is open by then. */
  onCreated?(): void
}

export function CreateWorkspaceDialog({ opened, onClose, onCreated }: CreateWorkspaceDialogProps) {
  const t = useText()
  const finish = () => {
    onClose()
    onCreated?.()
  }
  return (
    <Dialog title={t('sivu199', '创建工作空间')} opened={opened} onClose={onClose}>
      <Text c="dimmed" mb={16}>
        {t('sivu201', '创建一个新的工作空间，你的资源都汇总到这里')}
      </Text>
      <CreationForm onCreated={finish} />
    </Dialog>
  )
}

const emptyDraft: WorkspaceDraft = { name: '', path: '', icon: FolderIcons[0] ?? '', describe: '' }

function CreationForm({ onCreated }: { onCreated(): void }) {
  const t = useText()
  const { create } = useWorkspaceActions()
  const [draft, setDraft] = useState(emptyDraft)
  const [isBusy, setBusy] = useState(false)

  const chooseFolder = async () => {
    const options = { properties: ['openDirectory' as const], buttonLabel: 'select' }
    const chosen = await host.openDialog('showOpenDialogSync', options)
    const [folder] = [chosen].flat()
    if (folder) setDraft((latest) => ({ ...latest, path: folder.path }))
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    setBusy(true)
    const isCreated = await create(draft)
    setBusy(false)
    if (isCreated) onCreated()
  }
  return (
    <form onSubmit={submit}>
      <WorkspaceFields
        draft={draft}
        onChange={setDraft}
        folderLabel={t('sivu2315', '选择文件夹')}
        onFolder={chooseFolder}
      />
      <Group justify="flex-end" mt={16}>
        <Button type="submit" variant="filled" loading={isBusy} disabled={!draft.path || !draft.name.trim()}>
          {t('sivu205', '创建')}
        </Button>
      </Group>
    </form>
  )
}
