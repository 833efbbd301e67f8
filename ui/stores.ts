// The window's stores, one of each. Components ask for them by name, see `common/inject`.
import { createChatStores } from './chat'
import { host, hostChannel } from './common/host'
import { createLibraryStores, session } from './library'
import { SettingStore } from './settings/setting-store'

const libraryStores = createLibraryStores(host, session)

export const stores = {
  settingStore: new SettingStore(host, hostChannel),
  ...libraryStores,
  ...createChatStores(host, session, libraryStores.dataStore),
}

export type Stores = typeof stores
