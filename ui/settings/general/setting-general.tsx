import { SegmentedControl, Select } from '@mantine/core'
import { Globe, Moon, Sun } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { storeMessage, useText } from '../../common/texts'
import type { ThemeSource } from '../../common/types'
import { FormHead, FormRow, FormRows, toast } from '../../kit'
import css from './setting-general.module.css'

/** How the window looks and speaks, and which version this is. */
export const SettingGeneral = observer(function SettingGeneral() {
  const t = useText()
  const { settingStore } = useStores()
  const version = useVersion()
  const { themeSource = 'system', shouldUseDarkColors, language = 'en' } = settingStore.settings
  const Sky = shouldUseDarkColors ? Moon : Sun
  return (
    <>
      <FormHead title={t('sivu908', '通用设置')} />
      <FormRows>
        <FormRow label={t('sivu919', '外观设置')}>
          <div className={css.setting}>
            <Sky size={16} />
            <span>{t('sivu920', '主题')}</span>
            <SegmentedControl
              aria-label={t('sivu920', '主题')}
              data={[
                { value: 'light', label: t('sivu921', '浅色主题') },
                { value: 'dark', label: t('sivu922', '深色主题') },
                { value: 'system', label: t('sivu923', '跟随系统') },
              ]}
              value={themeSource}
              onChange={(chosen) => tellFailure(settingStore.changeTheme(chosen as ThemeSource))}
            />
          </div>
        </FormRow>
        <FormRow label={t('sivu926', '语言设置')}>
          <div className={css.setting}>
            <Globe size={16} />
            <span>{t('sivu927', '变更当前使用语言')}</span>
            <Select
              aria-label={t('sivu927', '变更当前使用语言')}
              data={settingStore.supportLangs}
              allowDeselect={false}
              value={language}
              onChange={(chosen) => tellFailure(settingStore.changeLanguage(chosen ?? 'en'))}
            />
          </div>
        </FormRow>
      </FormRows>
      {version && <p className={css.version}>{t('sivu929', '当前版本: v{{version}}', { version })}</p>}
    </>
  )
})

function useVersion() {
  const [version, setVersion] = useState<string>()
  useEffect(() => {
    host.app
      .getCurrentVersion()
      .then(setVersion, (error) => console.error('The version is not known:', error))
  }, [])
  return version
}

async function tellFailure(change: Promise<void>) {
  try {
    await change
  } catch (error) {
    console.error('The setting was not stored:', error)
    toast.error(storeMessage('sivu243', '保存失败'), (error as Error).message)
  }
}
