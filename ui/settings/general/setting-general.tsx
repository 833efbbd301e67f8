/*
 * Shows the general settings as rows of controls that read from the setting store and write each
 * change straight back to it, without a save button. Two facts, the version and whether there is a
 * tray, come from promises instead, so the page renders before they are known and again when they
 * arrive.
 */
import { SegmentedControl, Select, Switch, Text, TextInput } from '@mantine/core'
import { Globe, Moon, PanelTop, Sun, UserRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { ThemeSource } from '../../common/types'
import { updateManager } from '../../common/update-manager'
import { FormHead, FormRow, FormRows } from '../../kit'
import css from './setting-general.module.css'
import { UpdateRow } from './update-row'

/** The general settings: appearance, language, name of the author, and updates. */
export const SettingGeneral = observer(function SettingGeneral() {
  const t = useText()
  const { settingStore } = useStores()
  // Undefined at first, so the update row gets an empty string until the version arrives.
  const version = useHostFact(getVersion)
  // The tray row stays out both while the answer is pending and after a failed request, since
  // undefined counts as no.
  const hasTray = useHostFact(getHasTray)
  // These defaults cover settings that are not stored. The tray has none here: its switch tests
  // for anything but false, so a missing value shows as on.
  const {
    themeSource = 'system',
    shouldUseDarkColors,
    language = 'en',
    tray,
    authorName = '',
  } = settingStore.settings
  // Follows the colours in effect and not the chosen theme, so that with 'system' the icon still
  // tells light from dark.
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
              onChange={(chosen) => settingStore.changeTheme(chosen as ThemeSource)}
            />
          </div>
        </FormRow>
        {hasTray && (
          <FormRow label={t('sivu924', '托盘设置')}>
            <div className={css.setting}>
              <PanelTop size={16} />
              <span>{t('sivu925', '显示托盘图标')}</span>
              <Switch
                aria-label={t('sivu925', '显示托盘图标')}
                checked={tray?.enabled !== false}
                onChange={(event) => settingStore.changeTray(event.currentTarget.checked)}
              />
            </div>
          </FormRow>
        )}
        <FormRow label={t('sivu926', '语言设置')}>
          <div className={css.setting}>
            <Globe size={16} />
            <span>{t('sivu927', '变更当前使用语言')}</span>
            <Select
              aria-label={t('sivu927', '变更当前使用语言')}
              data={settingStore.supportLangs}
              allowDeselect={false}
              value={language}
              onChange={(chosen) => settingStore.changeLanguage(chosen ?? 'en')}
            />
          </div>
        </FormRow>
        <FormRow label={t('sivu3890', '标注')}>
          <div className={css.setting}>
            <UserRound size={16} />
            <span>{t('sivu3891', '你的署名')}</span>
            <TextInput
              aria-label={t('sivu3891', '你的署名')}
              value={authorName}
              onChange={(event) => settingStore.updateSetting('authorName', event.currentTarget.value)}
            />
          </div>
          <Text c="dimmed" size="xs" mt={4}>
            {t('sivu3892', '显示在你新添加的标注和评论中。设置后，你将不能更改他人的标注和评论。')}
          </Text>
        </FormRow>
        <UpdateRow version={version ?? ''} />
      </FormRows>
    </>
  )
})

/** Returns undefined until the host has replied. */
function useHostFact<T>(request: () => Promise<T>): T | undefined {
  const [fact, setFact] = useState<T>()
  useEffect(() => {
    // A failed request is only logged and leaves the fact undefined. The request is a dependency
    // of the effect, so it must be the same function on each render; an arrow written inside the
    // component would ask again after every render.
    request().then(setFact, (error) => console.error('The host did not reply:', error))
  }, [request])
  return fact
}

/**
 * Defined outside the component to keep one identity, which the effect in useHostFact depends on.
 */
const getVersion = () => updateManager.getCurrentVersion()
const getHasTray = () => host.setting.hasTray()
