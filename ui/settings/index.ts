// The settings dialog. `eventBus.emit('show:setting', { tab: 'common' })` opens it.
export { type PathItem, presetPage, type SettingPageProps } from './frame/entries'
export { SettingsDialog } from './frame/settings-dialog'
export type { PluginStore } from './presets/plugin-store'
export type { SettingStore } from './setting-store'
