// The settings dialog. `eventBus.emit('show:setting', { tab: 'common' })` opens it.
export type { PathItem, SettingPageProps } from './frame/entries'
export { SettingsDialog } from './frame/settings-dialog'
export type { PluginStore } from './presets/plugin-store'
export { SettingAgent } from './presets/setting-agent'
export type { SettingStore } from './setting-store'
