/*
 * Builds the stores that the chat panels work with for one workspace session, and returns them as
 * one object.
 */
import type { Sivu } from '../common/host'
import type { SettingStore } from '../common/setting-store'
import type { DataStore, WorkspaceSession } from '../library'
import type { PluginStore } from '../plugins'
import { ConversationStore } from './conversations'
import { PresetChoice } from './presets/preset-choice'
import { QuestionStore } from './questions'
import { ChatRuns } from './runs'

export function createChatStores(
  host: Sivu,
  session: WorkspaceSession,
  dataStore: DataStore,
  settingStore: SettingStore,
  pluginStore: PluginStore,
) {
  // Made first because `ChatRuns` takes it: the runs and the callers must share this one instance.
  const conversationStore = new ConversationStore(host, session)
  return {
    conversationStore,
    chatRuns: new ChatRuns(host, session, conversationStore, dataStore),
    questionStore: new QuestionStore(host, session),
    presetChoice: new PresetChoice(settingStore, pluginStore),
  }
}
