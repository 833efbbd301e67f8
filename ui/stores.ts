// The window's stores, one of each. Components get them from `useStores()`.
import { createChatStores } from './chat'
import { host, hostChannel } from './common/host'
import { SettingStore } from './common/setting-store'
import { createLibraryStores, session } from './library'
import { PluginStore } from './plugins'

const settingStore = new SettingStore(host, hostChannel)
const pluginStore = new PluginStore(host, settingStore)
const libraryStores = createLibraryStores(host, session)

export const stores = {
  settingStore,
  pluginStore,
  ...libraryStores,
  ...createChatStores(host, session, libraryStores.dataStore, settingStore, pluginStore),
}

type AllStores = typeof stores

declare module './common/inject' {
  interface Stores extends AllStores {}
}
