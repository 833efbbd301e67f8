// Creates the window's stores. Components get them from `useStores()`.
import { createChatStores } from './chat'
import { host, hostChannel } from './common/host'
import { SettingStore } from './common/setting-store'
import { createLibraryStores, session } from './library'
import { MediaSubtitleStore } from './media'
import { LibraryExports } from './notes'
import { PluginStore, PushRouter } from './plugins'
import { TaskStore } from './tasks'
import { PluginTranslateService } from './translation'
import { WikiStore } from './wiki'

/**
 * The order matters from here on: each store gets the ones that it uses through its constructor,
 * so those must exist already.
 */
const settingStore = new SettingStore(host, hostChannel)
const pluginStore = new PluginStore(host, hostChannel, settingStore)
const libraryStores = createLibraryStores(host, session)
// The task store needs the plugin store, and the plugin store needs the tasks. Connecting them
// afterwards resolves this circle.
pluginStore.connectTasks(new TaskStore({ host, pluginStore, ...libraryStores }, session))
const chatStores = createChatStores(host, session, libraryStores.dataStore, settingStore, pluginStore)
/**
 * Looks the conversation up at each call, so the push router also finds those that are added after
 * it was created.
 */
const hasConversation = (chatId: string) => Boolean(chatStores.conversationStore.getConversation(chatId))

export const stores = {
  settingStore,
  pluginStore,
  translateService: new PluginTranslateService(host, pluginStore),
  ...libraryStores,
  mediaSubtitleStore: new MediaSubtitleStore({ host, pluginStore, ...libraryStores }, session),
  libraryExports: new LibraryExports(host, session, libraryStores),
  ...chatStores,
  wikiStore: new WikiStore(host, session, libraryStores.dataStore),
  pushRouter: new PushRouter(host, pluginStore, hasConversation),
}

type AllStores = typeof stores

/**
 * Merges the types of the stores above into `Stores`, so a store that is added to the object needs
 * no second entry here.
 */
declare module './common/inject' {
  interface Stores extends AllStores {}
}
