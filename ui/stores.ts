// The window's stores, one of each. Components ask for them by name, see `common/inject`.
import { createChatStores } from './chat'
import { host, hostChannel } from './common/host'
import { createLibraryStores, session } from './library'
import { PluginStore } from './settings/presets/plugin-store'
import { SettingStore } from './settings/setting-store'

const settingStore = new SettingStore(host, hostChannel)
const pluginStore = new PluginStore(host, settingStore)
const libraryStores = createLibraryStores(host, session)

export const stores = {
  settingStore,
  pluginStore,
  ...libraryStores,
  ...createChatStores(host, session, libraryStores.dataStore, settingStore, pluginStore),
}

export type Stores = typeof stores
