// The settings dialog. `eventBus.emit('show:setting', { tab: 'common' })` opens it.
export { reportRestore } from './backup/restore-notice'
export { SettingsDialog } from './frame/settings-dialog'
