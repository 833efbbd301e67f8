/*
 * Answers the window's requests about settings. Changes of the theme, the language, the tray or
 * any other key go through `store`, which saves the theme together with the dark flag. Only the
 * general change request also notifies the window.
 */
import { hostname } from 'node:os'
import type { SettingsRecord } from '../../../bridge/records'
import { readProcessOutput } from '../../platform'
import { redactSecrets } from '../diagnostics/redact'
import { notify } from '../push'
import type { RequestGroup } from '../requests'
import { presetDarkColors, readSetting, storeSetting, storeSettings } from './settings'

export const settingRequests: RequestGroup = ({ platform, window }) => {
  const store = async (key: keyof SettingsRecord, value: unknown) => {
    if (key !== 'themeSource') return storeSetting(key, value)
    const settings = await storeSettings({
      themeSource: value as typeof platform.theme.source,
      shouldUseDarkColors: platform.theme.isDark,
    })
    console.log('Setting changed msg', redactSecrets(settings))
    return settings
  }

  return {
    'setting.getSetting': (key) => {
      // Comes before the read, so that the answer can already contain what the system prefers.
      presetDarkColors(platform.theme.isDark)
      return key ? readSetting(key) : readSetting()
    },
    'setting.changeSetting': async (key, value) => {
      const settings = await store(key, value)
      // Sent after the await, so a change that couldn't be stored isn't announced.
      notify(window, 'setting:change', settings)
      return settings
    },
    'setting.changeTheme': async (source) => {
      // Must be set before `store` runs, which reads `isDark` from the platform. A missing source
      // means light.
      platform.theme.source = source || 'light'
      await store('themeSource', platform.theme.source)
      return platform.theme.isDark
    },
    'setting.changeLanguage': async (language) => {
      await store('language', language)
    },
    'setting.changeTray': async (tray) => {
      await store('tray', tray)
    },
    'setting.hasTray': () => platform.tray.isAvailable(),
    'setting.getDeviceName': getDeviceName,
  }
}

async function getDeviceName(): Promise<string> {
  if (process.platform === 'win32') return hostname()
  // The command ends its output with a line break, which isn't part of the name.
  return String(await readProcessOutput('scutil', ['--get', 'ComputerName'])).trim()
}
