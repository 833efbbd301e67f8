/*
 * Shows the workspaces in a list beside a form for the selected one, with buttons for import,
 * export and removal. The list, the current workspace and the busy flags come from the store, and
 * the selection is local. Selecting an entry does not switch the workspace, it only decides on
 * which one the buttons and the form act. The form edits its own draft, which reaches the store
 * only when it is submitted.
 */
import { Button, Group, NavLink, ScrollArea, Text, Tooltip } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { type FormEvent, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { WorkspaceRecord } from '../../common/types'
import { Dialog } from '../../kit'
import css from './manage-workspaces-dialog.module.css'
import { useWorkspaceActions } from './workspace-actions'
import { WorkspaceFields } from './workspace-fields'
import { WorkspaceSign } from './workspace-sign'

interface ManageWorkspacesDialogProps {
  opened: boolean
  onClose(): void
}

export function ManageWorkspacesDialog({ opened, onClose }: ManageWorkspacesDialogProps) {
  const t = useText()
  return (
    <Dialog title={t('sivu206', '工作空间管理')} width={720} opened={opened} onClose={onClose}>
      <WorkspaceManager onClose={onClose} />
    </Dialog>
  )
}

const WorkspaceManager = observer(function WorkspaceManager({ onClose }: { onClose(): void }) {
  const t = useText()
  const { workspaceStore } = useStores()
  const { importInto, exportPackage } = useWorkspaceActions()
  const { spaceList, curWorkspace, importing, exporting } = workspaceStore
  // The current workspace is only the initial selection. A later switch does not move the
  // selection.
  const [selectedId, setSelectedId] = useState(curWorkspace?.workspaceId)
  // Looked up by id on each render, so that a changed record is shown with its new values. If
  // `study` is selected and then removed, the lookup finds nothing and the current workspace takes
  // its place.
  const selected = spaceList.find(({ workspaceId }) => workspaceId === selectedId) ?? curWorkspace
  if (!selected || !curWorkspace) return null
  return (
    <>
      <div className={css.head}>
        <Text c="dimmed">{t('sivu207', '你可以更改工作空间名称或删除工作空间')}</Text>
        <Group gap={8} wrap="nowrap">
          <Tooltip label={selected.name}>
            <Button loading={importing} onClick={() => importInto(selected)}>
              {t('sivu221', '导入')}
            </Button>
          </Tooltip>
          <Tooltip label={selected.name}>
            <Button loading={exporting} onClick={() => exportPackage(selected)}>
              {t('sivu222', '导出')}
            </Button>
          </Tooltip>
        </Group>
      </div>
      <div className={css.body}>
        <ScrollArea className={css.list}>
          {spaceList.map((workspace) => (
            <NavLink
              key={workspace.workspaceId}
              component="button"
              noWrap
              label={workspace.name}
              leftSection={<WorkspaceSign icon={workspace.icon} />}
              active={workspace.workspaceId === selected.workspaceId}
              aria-current={workspace.workspaceId === selected.workspaceId}
              onClick={() => setSelectedId(workspace.workspaceId)}
            />
          ))}
        </ScrollArea>
        <WorkspaceForm key={selected.workspaceId} workspace={selected} onSaved={onClose} />
      </div>
    </>
  )
})

interface WorkspaceFormProps {
  workspace: WorkspaceRecord
  onSaved(): void
}

/**
 * The manager keys this form by the workspace id, so another selection mounts a new form. Without
 * the key, the draft of the previous workspace would be saved into the newly selected one.
 */
function WorkspaceForm({ workspace, onSaved }: WorkspaceFormProps) {
  const t = useText()
  const { change, remove, openFolder } = useWorkspaceActions()
  // Copies the editable fields once per mount, so that later changes of the record do not
  // overwrite what the user is typing.
  const [draft, setDraft] = useState(() => {
    const { name, path, icon, describe } = workspace
    return { name, path, icon, describe }
  })
  const save = (event: FormEvent) => {
    event.preventDefault()
    // Not awaited, so the dialog closes at once. `change` catches a failure of the save and shows
    // it in a notice, which does not depend on this form.
    void change(workspace, draft)
    onSaved()
  }
  return (
    <form className={css.form} onSubmit={save}>
      <WorkspaceFields
        draft={draft}
        onChange={setDraft}
        folderLabel={t('sivu127', '打开文件夹')}
        onFolder={() => openFolder(workspace)}
      />
      <Group justify="space-between" mt={16}>
        <Button color="red" variant="outline" onClick={() => remove(workspace)}>
          {t('sivu209', '移除工作空间')}
        </Button>
        <Button type="submit" variant="filled" disabled={!draft.name.trim()}>
          {t('sivu208', '更改')}
        </Button>
      </Group>
    </form>
  )
}
