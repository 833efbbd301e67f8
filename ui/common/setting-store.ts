// The window's copy of the settings record, which the host owns, and the language that follows from it.
import dayjs from 'dayjs'
import en from 'dayjs/locale/en'
import ja from 'dayjs/locale/ja'
import zh from 'dayjs/locale/zh'
import zhTw from 'dayjs/locale/zh-tw'
import { compareStructural, makeObservable, observableRef, runInAction } from 'mobx'
import { type InterfaceLanguage, normalizeAppLanguage } from '../../base/interface-languages'
import { type EventPayload, eventBus } from './events'
import type { HostChannel, Sivu } from './host'
import { getSupportedLanguages, toDateLocaleLanguage, toDocumentLanguage } from './languages'
import { instance } from './texts'
import type { SettingsRecord, ThemeSource } from './types'

const dateLocales: Record<InterfaceLanguage, ILocale> = { en, zh, zh_tw: zhTw, ja }
for (const locale of Object.values(dateLocales)) dayjs.locale(locale, undefined, true)

export class SettingStore {
  /** Replaced whole with every change, never changed in place. */
  settings: SettingsRecord = {}
  supportLangs = [{ value: 'en', label: 'English' }]

  /** Values that the host has not confirmed yet. A push that was sent before they arrived must not undo them. */
  readonly #unanswered = new Map<string, unknown>()
  readonly #host: Sivu
  readonly #channel: HostChannel

  constructor(host: Sivu, channel: HostChannel) {
    this.#host = host
    this.#channel = channel
    makeObservable(this, { settings: observableRef, supportLangs: observableRef })
  }

  async initSetting() {
    const stored = (await this.#host.setting.getSetting()) as SettingsRecord
    const language = normalizeAppLanguage(stored.language)
    if (stored.language !== language) await this.#host.setting.changeLanguage(language)
    runInAction(() => {
      this.settings = { ...stored, language }
      this.supportLangs = getSupportedLanguages()
    })
    await applyLanguage(language)
  }

  handleChangeSettingMessage() {
    eventBus.on('renderer:message', this.handleMessage)
  }

  removeChangeSettingHandler() {
    eventBus.off('renderer:message', this.handleMessage)
  }

  handleMessage = async ({ type, ipcData }: EventPayload<'renderer:message'>) => {
    if (type !== 'setting:change' || !ipcData) return
    const stored = ipcData as SettingsRecord
    const settings = { ...stored, ...Object.fromEntries(this.#unanswered) }
    const language = normalizeAppLanguage(settings.language)
    this.#replace({ ...settings, language })
    await applyLanguage(language)
  }

  /** Changes the copy at once and does not wait for the host. A value that equals the present one is not sent. */
  updateSetting<Key extends keyof SettingsRecord>(key: Key, value: SettingsRecord[Key]) {
    if (compareStructural(this.settings[key], value)) return
    this.#replace({ ...this.settings, [key]: value })
    this.#trackUnanswered(this.#host.setting.changeSetting(key, value), key, value).catch((error) =>
      reportUnstored(key, error),
    )
    this.syncTranslateWindowSettings()
  }

  /** For forms with a save button: changes the copy only when the host has stored the value, and throws if that fails. */
  async storeSetting<Key extends keyof SettingsRecord>(key: Key, value: SettingsRecord[Key]) {
    await this.#host.setting.changeSetting(key, value)
    this.#replace({ ...this.settings, [key]: value })
    this.syncTranslateWindowSettings()
  }

  /** Changes the theme at once. Whether the system is dark is in the host's answer. */
  async changeTheme(themeSource: ThemeSource) {
    this.#replace({ ...this.settings, themeSource })
    const answer = this.#host.setting.changeTheme(themeSource)
    try {
      const shouldUseDarkColors = await this.#trackUnanswered(answer, 'themeSource', themeSource)
      this.#replace({ ...this.settings, shouldUseDarkColors })
    } catch (error) {
      reportUnstored('themeSource', error)
    }
    this.syncTranslateWindowSettings()
  }

  changeTray(enabled: boolean) {
    this.#replace({ ...this.settings, tray: { enabled } })
    this.#host.setting.changeTray({ enabled }).catch((error) => reportUnstored('tray', error))
  }

  async changeLanguage(code: string) {
    const language = normalizeAppLanguage(code)
    this.#replace({ ...this.settings, language })
    const answer = this.#trackUnanswered(this.#host.setting.changeLanguage(language), 'language', language)
    await Promise.all([applyLanguage(language), answer.catch((error) => reportUnstored('language', error))])
    this.syncTranslateWindowSettings()
  }

  /** Sends the settings to the quick-translate window, without the WebDAV accounts and their passwords. */
  syncTranslateWindowSettings({ webdav: _, ...data }: SettingsRecord = this.settings) {
    this.#channel.send('send-to-translate-window', { type: 'update-settings', data })
  }

  async #trackUnanswered<Answer>(answer: Promise<Answer>, key: string, value: unknown): Promise<Answer> {
    this.#unanswered.set(key, value)
    try {
      return await answer
    } finally {
      if (this.#unanswered.get(key) === value) this.#unanswered.delete(key)
    }
  }

  #replace(settings: SettingsRecord) {
    runInAction(() => {
      this.settings = settings
    })
  }
}

function reportUnstored(key: string, error: unknown) {
  console.error(`The setting "${key}" was not stored:`, error)
  eventBus.emit('setting:not-stored', { key, error })
}

async function applyLanguage(language: string) {
  // This runs after every change of a setting, and i18next redraws all texts even when the language stays the same.
  if (instance.language !== language) await instance.changeLanguage(language)
  document.documentElement.lang = toDocumentLanguage(language)
  dayjs.locale(toDateLocaleLanguage(language))
}
