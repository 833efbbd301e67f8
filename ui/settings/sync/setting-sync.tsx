import { Badge, Button } from '@mantine/core'
import { Cloud, Pencil, Plus, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { eventBus } from '../../common/events'
import { generatepid } from '../../common/ids'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { WebdavProfile } from '../../common/types'
import { confirm, FormHead, IconButton, titleWhenCut, toast } from '../../kit'
import { ProfileDialog } from './profile-dialog'
import { profilesOf, withoutProfile, withProfile } from './profiles'
import css from './setting-sync.module.css'

/** The WebDAV connections that workspaces can be synced through. */
export const SettingSync = observer(function SettingSync() {
  const t = useText()
  const { settingStore } = useStores()
  const [edited, setEdited] = useState<WebdavProfile>()
  const profiles = profilesOf(settingStore.settings)

  const store = async (changed: WebdavProfile[]) => {
    try {
      await settingStore.storeSetting('webdav', changed)
      setEdited(undefined)
    } catch (error) {
      toast.error(t('sivu243', '保存失败'), error)
    }
  }
  const add = () =>
    setEdited({
      id: generatepid(),
      name: '',
      url: '',
      username: '',
      password: '',
      isDefault: !profiles.length,
    })
  const remove = async (profile: WebdavProfile) => {
    const isSure = await confirm({
      title: t('sivu15', '确认删除'),
      text: t('sivu2549', '确定要删除配置「{{name}}」吗？服务器上的文件不受影响。', { name: profile.name }),
      action: t('sivu18', '删除'),
    })
    if (isSure) await store(withoutProfile(profiles, profile))
  }

  return (
    <>
      <FormHead title={t('sivu915', '数据同步')}>
        {profiles.length > 0 && (
          <Button onClick={() => eventBus.emit('preference:change:tab:to', { tab: 'spaceList' })}>
            {t('sivu2560', '选择要同步的空间')}
          </Button>
        )}
        <Button variant="filled" leftSection={<Plus size={16} />} onClick={add}>
          {t('sivu2541', '添加配置')}
        </Button>
      </FormHead>
      {profiles.map((profile) => (
        <ProfileRow key={profile.id} profile={profile} onEdit={setEdited} onRemove={remove} />
      ))}
      {!profiles.length && (
        <p className={css.none}>{t('sivu2543', '添加你的 WebDAV 服务器，即可在多台电脑之间同步空间。')}</p>
      )}
      {edited && (
        <ProfileDialog
          profile={edited}
          isNew={!profiles.some(({ id }) => id === edited.id)}
          onSave={(profile) => store(withProfile(profiles, profile))}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
})

interface ProfileRowProps {
  profile: WebdavProfile
  onEdit(profile: WebdavProfile): void
  onRemove(profile: WebdavProfile): void
}

function ProfileRow({ profile, onEdit, onRemove }: ProfileRowProps) {
  const t = useText()
  const { name, url, username, isDefault } = profile
  return (
    <div className={css.row}>
      <Cloud size={20} />
      <div className={css.names}>
        <b {...titleWhenCut}>{name}</b>
        <small {...titleWhenCut}>{[url, username].filter(Boolean).join(' · ')}</small>
      </div>
      {isDefault && <Badge variant="light">{t('sivu969', '默认')}</Badge>}
      <IconButton size="sm" label={`${t('sivu797', '编辑')} ${name}`} onClick={() => onEdit(profile)}>
        <Pencil size={16} />
      </IconButton>
      <IconButton size="sm" label={`${t('sivu18', '删除')} ${name}`} onClick={() => onRemove(profile)}>
        <Trash2 size={16} />
      </IconButton>
    </div>
  )
}
