import { Button, Textarea, TextInput } from '@mantine/core'
import { FolderOpen, Plus, RefreshCw, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { storeMessage, useText } from '../../common/texts'
import type { WorkspaceRecord } from '../../common/types'
import { FormHead, FormRow, FormRows, IconButton, PageMark, SidebarRow, toast } from '../../kit'
import {
  CreateWorkspaceDialog,
  type CreationTexts,
  IconField,
  useWorkspaceActions,
  WorkspaceSign,
} from '../../library'
import css from './settings-page.module.css'
import { runningSync, syncNow } from './sync-now'
import { SyncSection } from './sync-section'

const creationTexts: CreationTexts = {
  lead: ['sivu1054', '创建一个新的工作空间'],
  hints: {
    name: ['sivu1055', '输入空间名称'],
    path: ['sivu1056', '选择空间路径'],
    describe: ['sivu1037', '空间描述'],
  },
  failure: ['sivu1022', '创建失败'],
}

/** The page with the list of all workspaces and the settings of the chosen one. */
export const SettingSpaceList = observer(function SettingSpaceList() {
  const t = useText()
  const { workspaceStore } = useStores()
  const { remove } = useWorkspaceActions()
  const [selectedId, setSelectedId] = useState(workspaceStore.spaceList[0]?.workspaceId)
  const [isCreating, setCreating] = useState(false)
  const selected = workspaceStore.getWorkspaceFromId(selectedId ?? '') ?? workspaceStore.curWorkspace
  const askToRemove = (workspace: WorkspaceRecord) =>
    remove(workspace, {
      title: t('sivu15', '确认删除'),
      text: t('sivu1057', '确定要删除这个工作空间吗？此操作不可恢复。'),
    })
  const showCreated = () => {
    setSelectedId(workspaceStore.curWorkspace?.workspaceId)
    toast.success(storeMessage('sivu1020', '创建成功'), storeMessage('sivu1021', '工作空间已创建'))
  }
  return (
    <div className={css.page}>
      <div className={css.list}>
        <div>
          {workspaceStore.spaceList.map((workspace) => (
            <SidebarRow
              key={workspace.workspaceId}
              className={css.workspace}
              icon={<WorkspaceSign icon={workspace.icon} />}
              label={workspace.name}
              title={workspace.name}
              aria-current={workspace.workspaceId === selected?.workspaceId}
              onClick={() => setSelectedId(workspace.workspaceId)}
              actions={
                <IconButton
                  size="sm"
                  label={t('sivu2316', '移除“{{name}}”', { name: workspace.name })}
                  onClick={() => askToRemove(workspace)}
                >
                  <Trash2 size={16} />
                </IconButton>
              }
            />
          ))}
        </div>
        <Button leftSection={<Plus size={16} />} onClick={() => setCreating(true)}>
          {t('sivu1029', '新建空间')}
        </Button>
      </div>
      {selected && (
        <WorkspaceSettings
          key={selected.workspaceId}
          workspace={selected}
          onSynced={() => setSelectedId(selected.workspaceId)}
        />
      )}
      <CreateWorkspaceDialog
        opened={isCreating}
        texts={creationTexts}
        onClose={() => setCreating(false)}
        onCreated={showCreated}
      />
    </div>
  )
})

interface WorkspaceSettingsProps {
  workspace: WorkspaceRecord
  onSynced(): void
}

/** The settings of one workspace. Every change is stored at once, text with each letter. */
const WorkspaceSettings = observer(function WorkspaceSettings({
  workspace,
  onSynced,
}: WorkspaceSettingsProps) {
  const t = useText()
  const stores = useStores()
  const { change, openFolder } = useWorkspaceActions()
  const { name, icon, path, describe, webdavConfig } = workspace
  return (
    <section aria-label={t('sivu1030', '空间设置')}>
      <FormHead title={t('sivu1030', '空间设置')}>
        <Button
          variant="filled"
          leftSection={<RefreshCw size={16} />}
          loading={runningSync.isRunning}
          disabled={!webdavConfig?.syncEnabled}
          onClick={() => syncNow(stores, workspace).then(onSynced)}
        >
          {t('sivu1032', '同步')}
        </Button>
      </FormHead>
      <p className={css.lead}>{t('sivu1031', '配置空间的基本信息和同步选项')}</p>
      {webdavConfig?.syncStatus === 'error' && (
        <p className={css.failure}>{t('sivu1033', '同步失败，请重试')}</p>
      )}
      <h3 className={css.heading}>{t('sivu817', '基本信息')}</h3>
      <FormRows>
        <FormRow label={t('sivu1035', '空间名称')} htmlFor="workspace-name">
          <div className={css.field}>
            <TextInput
              id="workspace-name"
              value={name}
              onChange={(event) => change(workspace, { name: event.currentTarget.value })}
            />
            <IconField
              icon={icon}
              fallback={<PageMark size={16} />}
              onChange={(chosen) => change(workspace, { icon: chosen })}
            />
          </div>
        </FormRow>
        <FormRow label={t('sivu1036', '空间路径')} htmlFor="workspace-path">
          <div className={css.field}>
            <TextInput id="workspace-path" readOnly value={path} title={path} />
            <IconButton
              size="lg"
              variant="default"
              label={t('sivu127', '打开文件夹')}
              onClick={() => openFolder(workspace)}
            >
              <FolderOpen size={16} />
            </IconButton>
          </div>
        </FormRow>
        <FormRow label={t('sivu1037', '空间描述')} htmlFor="workspace-describe">
          <Textarea
            id="workspace-describe"
            rows={2}
            value={describe ?? ''}
            onChange={(event) => change(workspace, { describe: event.currentTarget.value })}
          />
        </FormRow>
      </FormRows>
      <SyncSection workspace={workspace} />
    </section>
  )
})
