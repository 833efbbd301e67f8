/*
 * Lets the user pick a proxy mode and, in custom mode, manage a list of proxies. What is shown
 * comes from the setting in settingStore, and the observer renders again when that changes. Each
 * change writes mode and list together, so a list survives a switch to another mode and back.
 */
import { Radio, Stack } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { ProxyEntry, ProxySetting } from '../../common/types'
import { FormHead } from '../../kit'
import { AddProxy } from './add-proxy'
import css from './http-proxy.module.css'
import { ProxyList } from './proxy-list'
import { ProxyTools } from './proxy-tools'

/** Chooses the proxy for the application's own requests. */
export const HttpProxy = observer(function HttpProxy() {
  const t = useText()
  const { settingStore } = useStores()
  // Without a stored setting the mode is 'none' and the list is empty.
  const { type = 'none', proxy: entries = [] } = settingStore.settings.proxy ?? {}
  const store = (proxy: ProxySetting) => settingStore.updateSetting('proxy', proxy)
  const storeEntries = (proxy: ProxyEntry[]) => store({ type, proxy })
  // The new entry becomes the active one. The promise is returned so that AddProxy can wait for it
  // and keep its form open on a failure.
  const add = (entry: ProxyEntry) =>
    settingStore.storeSetting('proxy', { type, proxy: activate([...entries, entry], entry) })
  const isCustom = type === 'custom'
  return (
    <>
      <FormHead title={t('sivu901', '代理设置')} />
      <Radio.Group
        aria-label={t('sivu901', '代理设置')}
        value={type}
        onChange={(chosen) => store({ type: chosen as ProxySetting['type'], proxy: entries })}
      >
        <Stack className={css.modes} gap={16}>
          <Radio value="none" label={t('sivu902', '禁用代理')} />
          <Radio value="system" label={t('sivu903', '使用系统代理设置')} />
          <Radio value="custom" label={t('sivu904', '使用自定义代理')} />
        </Stack>
      </Radio.Group>
      {isCustom && (
        <div className={css.custom}>
          <ProxyList
            entries={entries}
            onSelect={(entry) => storeEntries(activate(entries, entry))}
            onDelete={(entry) => storeEntries(entries.filter((other) => other !== entry))}
          />
          <AddProxy onAdd={add} />
        </div>
      )}
      {(type === 'system' || (isCustom && entries.length > 0)) && <ProxyTools canRefresh={!isCustom} />}
    </>
  )
})

/**
 * Compares by identity, so the active entry must be an element of the list itself, and two equal
 * proxies stay distinct. The entries are copied, not changed in place.
 */
const activate = (entries: ProxyEntry[], active: ProxyEntry) =>
  entries.map((entry) => ({ ...entry, active: entry === active }))
