// The settings dialog. `eventBus.emit('show:setting', { tab: 'common' })` opens it.
export type { PathItem, SettingPageProps } from './frame/entries'
export { SettingsDialog } from './frame/settings-dialog'
export type { SettingStore } from './setting-store'
