// The window's stores, one of each. Components ask for them by name, see `common/inject`.
import { host, hostChannel } from './common/host'
import { SettingStore } from './settings/setting-store'

export const stores = {
  settingStore: new SettingStore(host, hostChannel),
}

export type Stores = typeof stores
