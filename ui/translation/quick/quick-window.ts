// The state of the quick-translate window. It has stores of its own, which follow the main window's messages.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { isRecord } from '../../../base/values'
import type { PushMessage } from '../../../bridge/records'
import type { TextToTranslate } from '../../../bridge/translate-window'
import { customEvents, eventBus } from '../../common/events'
import { host, hostChannel } from '../../common/host'
import { SettingStore } from '../../common/setting-store'
import { PluginStore, PushRouter } from '../../plugins'
import { PluginTranslateService } from '../service/translate-service'
import { QuickTranslation } from './quick-translation'

/**
 * When the user presses "Translate" in the main window, this window loses the focus a moment before it gets the text.
 */
const CLOSE_AFTER_BLUR_MS = 300

export class QuickWindow {
  readonly settingStore = new SettingStore(host, hostChannel)
  readonly pluginStore = new PluginStore(host, hostChannel, this.settingStore)
  readonly translation = new QuickTranslation(new PluginTranslateService(host, this.pluginStore))

  /** The text in the input field. */
  draft = ''
  /** The text to translate; a new object for each request. */
  submitted: TextToTranslate = { text: '' }
  isPinned = true
  /** The last source may seem to be missing until the plugins are loaded. */
  arePluginsLoaded = false

  #received: TextToTranslate = { text: '' }
  #closeTimer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    makeObservable(this, {
      draft: observableRef,
      submitted: observableRef,
      isPinned: observableRef,
      arePluginsLoaded: observableRef,
    })
  }

  /** Resolves when the page can be drawn in the user's language. The listeners end with the page. */
  async start() {
    new PushRouter(host, this.pluginStore, () => false)
    host.handleTranslateWindow((_event, message) => this.#handleMessage(message))
    eventBus.on(customEvents.showSetting, (data) =>
      hostChannel.send('from-translate-window', { type: 'show-setting', data }),
    )
    window.addEventListener('focus', () => clearTimeout(this.#closeTimer))
    window.addEventListener('blur', () => {
      clearTimeout(this.#closeTimer)
      if (!this.isPinned) this.#closeTimer = setTimeout(() => this.close(), CLOSE_AFTER_BLUR_MS)
    })
    hostChannel.send('window-ready')
    void this.#loadPlugins()
    await this.settingStore.initSetting()
  }

  setDraft(draft: string) {
    this.#set({ draft })
  }

  /** A text that the user has edited no longer counts as the document's passage. */
  submit() {
    const text = this.draft.trim()
    this.#set({ submitted: text === this.#received.text.trim() ? { ...this.#received, text } : { text } })
  }

  togglePinned() {
    hostChannel
      .invoke('translate-window:set-pinned', !this.isPinned)
      .catch((error) => console.error('The pin was not changed:', error))
  }

  async close() {
    await this.translation.finish()
    hostChannel.send('hide-translate-window')
  }

  #handleMessage({ type, data }: PushMessage) {
    switch (type) {
      case 'init-translate-text':
        clearTimeout(this.#closeTimer)
        this.#received = data as TextToTranslate
        this.setDraft(this.#received.text)
        return this.submit()
      case 'translate-window-state':
        return this.#set({ isPinned: isRecord(data) && data.pinned === true })
      case 'update-settings':
        return this.settingStore.handleMessage({ type: 'setting:change', ipcData: data })
      case 'refresh-translate-sources':
      case 'update-plugin-config':
      case 'update-main-config':
        eventBus.emit(customEvents.agentServicesUpdated, {})
        return this.#loadPlugins()
    }
  }

  async #loadPlugins() {
    await this.pluginStore
      .initPluginsConfig()
      .catch((error) => console.error('The plugins were not loaded:', error))
    this.#set({ arePluginsLoaded: true })
  }

  #set(fields: Partial<Pick<QuickWindow, 'draft' | 'submitted' | 'isPinned' | 'arePluginsLoaded'>>) {
    runInAction(() => Object.assign(this, fields))
  }
}
