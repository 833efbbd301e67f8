import { Button, Select, Switch, TextInput } from '@mantine/core'
import { Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { eventBus } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { ConflictStrategy, SyncStrategy, WebdavConfig, WorkspaceRecord } from '../../common/types'
import { FormRow, FormRows } from '../../kit'
import { useWorkspaceActions } from '../../library'
import { profilesOf } from '../sync/profiles'
import css from './settings-page.module.css'
import { conflictStrategyOf, withChange, withProfile, withSwitch } from './webdav-config'

/** Chooses where a workspace is synced to, in which direction, and how conflicts are resolved. */
export function SyncSection({ workspace }: { workspace: WorkspaceRecord }) {
  const t = useText()
  const { change } = useWorkspaceActions()
  const stored = workspace.webdavConfig
  const store = (webdavConfig: WebdavConfig) => change(workspace, { webdavConfig })
  const directions: { value: SyncStrategy; label: string }[] = [
    { value: 'push', label: t('sivu1045', '仅上传') },
    { value: 'pull', label: t('sivu1046', '仅下载') },
    { value: 'both', label: t('sivu1047', '双向同步') },
  ]
  const rules: { value: ConflictStrategy; label: string }[] = [
    { value: 'local', label: t('sivu1050', '以本地文件为主') },
    { value: 'remote', label: t('sivu1051', '以远程文件为主') },
    { value: 'newer', label: t('sivu1052', '智能合并') },
  ]
  return (
    <>
      <h3 className={css.heading}>
        <label htmlFor="sync-enabled">{t('sivu1038', 'WebDAV 同步')}</label>
        <Switch
          id="sync-enabled"
          checked={Boolean(stored?.syncEnabled)}
          onChange={(event) => store(withSwitch(stored, event.currentTarget.checked))}
        />
      </h3>
      {stored?.syncEnabled && (
        <FormRows>
          <ProfileRow chosenId={stored.id} onChoose={(id) => store(withProfile(stored, id))} />
          <FormRow label={t('sivu1040', '远程路径')} htmlFor="sync-remote-path">
            <TextInput
              id="sync-remote-path"
              placeholder={t('sivu1041', '输入远程路径（可选，默认使用本地文件夹名）')}
              value={stored.remotePath ?? ''}
              onChange={(event) => store(withChange(stored, { remotePath: event.currentTarget.value }))}
            />
          </FormRow>
          <FormRow label={t('sivu1043', '同步策略')} htmlFor="sync-direction">
            <Select
              id="sync-direction"
              placeholder={t('sivu1044', '选择同步策略')}
              data={directions}
              allowDeselect={false}
              value={stored.syncStrategy ?? null}
              onChange={(syncStrategy) => syncStrategy && store(withChange(stored, { syncStrategy }))}
            />
          </FormRow>
          <FormRow label={t('sivu1048', '冲突解决策略')} htmlFor="sync-rule">
            <Select
              id="sync-rule"
              placeholder={t('sivu1049', '选择冲突解决策略')}
              data={rules}
              allowDeselect={false}
              value={conflictStrategyOf(stored)}
              onChange={(conflictStrategy) =>
                conflictStrategy && store(withChange(stored, { conflictStrategy }))
              }
            />
          </FormRow>
        </FormRows>
      )}
    </>
  )
}

interface ProfileRowProps {
  chosenId: string | undefined
  onChoose(id: string): void
}

/** Chooses the connection. If there is none, offers the page where one can be added. */
const ProfileRow = observer(function ProfileRow({ chosenId, onChoose }: ProfileRowProps) {
  const t = useText()
  const profiles = profilesOf(useStores().settingStore.settings)
  const label = t('sivu2540', 'WebDAV 配置')
  if (!profiles.length) {
    return (
      <FormRow label={label}>
        <Button
          leftSection={<Plus size={16} />}
          onClick={() => eventBus.emit('preference:change:tab:to', { tab: 'dataSetting' })}
        >
          {t('sivu2541', '添加配置')}
        </Button>
      </FormRow>
    )
  }
  return (
    <FormRow label={label} htmlFor="sync-profile">
      <Select
        id="sync-profile"
        placeholder={t('sivu1039', '选择 WebDAV 配置')}
        data={profiles.map(({ id, name, isDefault }) => ({
          value: id,
          label: isDefault ? `${name} (${t('sivu969', '默认')})` : name,
        }))}
        allowDeselect={false}
        value={profiles.find(({ id }) => id === chosenId)?.id ?? null}
        onChange={(id) => id && onChoose(id)}
      />
    </FormRow>
  )
})
