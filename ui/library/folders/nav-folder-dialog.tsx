/*
 * Shows a dialog in which the name, icon and description of a folder are edited. The form keeps a
 * draft of the three values, and submitting it hands a changed copy of the folder to the parent
 * component. Nothing is stored here.
 */
import { Button, Group, Stack, Textarea, TextInput } from '@mantine/core'
import { Folder } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useText } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { Dialog } from '../../kit'
import { IconField } from '../workspaces'

/**
 * Saving does not call `onClose`, so a parent that wants the dialog to close after a save has to
 * set `opened` itself.
 */
interface NavFolderDialogProps {
  folder: FolderRecord
  opened: boolean
  onSave(folder: FolderRecord): void
  onClose(): void
}

/** Name, icon and description of a folder. */
export function NavFolderDialog({ folder, opened, onSave, onClose }: NavFolderDialogProps) {
  const t = useText()
  return (
    <Dialog
      title={t('sivu160', '文件夹设置')}
      aria-description={t('sivu215', '设置文件夹的名称、图标与描述')}
      opened={opened}
      onClose={onClose}
    >
      <FolderForm folder={folder} onSave={onSave} />
    </Dialog>
  )
}

function FolderForm({ folder, onSave }: Pick<NavFolderDialogProps, 'folder' | 'onSave'>) {
  const t = useText()
  // The three drafts take their values from `folder` on the first render only. While the form
  // stays mounted, a changed `folder` does not reach the fields.
  const [name, setName] = useState(folder.name)
  const [icon, setIcon] = useState(folder.icon ?? '')
  const [description, setDescription] = useState(folder.description ?? '')
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // The spread keeps fields that are not edited here, such as `folderId` and `pid`. A missing
    // icon or description is saved as an empty string.
    onSave({ ...folder, name, icon, description })
  }
  return (
    <form onSubmit={save}>
      <Stack gap={12}>
        <Group gap={8} wrap="nowrap">
          <TextInput
            flex={1}
            data-autofocus
            aria-label={t('sivu216', '文件夹名称')}
            placeholder={t('sivu216', '文件夹名称')}
            value={name}
            onChange={(event) => setName(event.currentTarget.value)}
          />
          <IconField icon={icon} fallback={<Folder size={16} />} onChange={setIcon} />
        </Group>
        <Textarea
          rows={4}
          aria-label={t('sivu219', '文件夹描述')}
          placeholder={t('sivu219', '文件夹描述')}
          value={description}
          onChange={(event) => setDescription(event.currentTarget.value)}
        />
        <Group justify="flex-end">
          <Button type="submit" variant="filled">
            {t('sivu208', '更改')}
          </Button>
        </Group>
      </Stack>
    </form>
  )
}
