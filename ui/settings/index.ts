// The settings dialog. `eventBus.emit('show:setting', { tab: 'common' })` opens it.
export { SettingsDialog } from './frame/settings-dialog'
