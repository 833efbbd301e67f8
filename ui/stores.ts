// The window's stores, one of each. Components ask for them by name, see `common/inject`.
import { host, hostChannel } from './common/host'
import { createLibraryStores, session } from './library'
import { SettingStore } from './settings/setting-store'

export const stores = {
  settingStore: new SettingStore(host, hostChannel),
  ...createLibraryStores(host, session),
}

export type Stores = typeof stores
