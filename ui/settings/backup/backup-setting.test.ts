// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { fakeHost } from '../../dev/fake-host'

/**
 * Plays the host's stored settings. The fake's handlers read and change this one object.
 */
const settings = { language: 'en', backup: { targetPath: '/backups', lastBackupTime: 1 } }
const fake = fakeHost({
  'setting.getSetting': (key) => structuredClone(key ? settings.backup : settings),
  'setting.changeSetting': (key, value) => Object.assign(settings, { [key]: value }),
})
// The globals must be in place before the stores load, hence the dynamic imports below: static
// ones would run first.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel
const { stores } = await import('../../stores')
const { changeBackupSetting } = await import('./backup-setting')

test('a change on the page keeps the time of a backup that the host has made meanwhile', async () => {
  await stores.settingStore.initSetting()
  // Changes only the host's side. The window holds a clone that still says 1, and saving that
  // would undo the 2.
  settings.backup.lastBackupTime = 2
  await changeBackupSetting(stores.settingStore, { enabled: true })
  await expect
    .poll(() => settings.backup)
    .toMatchObject({ enabled: true, targetPath: '/backups', lastBackupTime: 2 })
})
