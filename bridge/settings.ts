// What the user has set and what the screens remember. The host stores it in one record.

export type ThemeSource = 'light' | 'dark' | 'system'

export interface ProxyEntry {
  type: 'http' | 'socks' | 'socks5'
  hostname: string
  port: number
  active?: boolean
}

export interface ProxySetting {
  type?: 'none' | 'system' | 'custom'
  proxy?: ProxyEntry[]
}

export interface BackupSetting {
  enabled?: boolean
  targetPath?: string
  restorePath?: string
  backupType?: 'files' | 'all'
  lastBackupTime?: number
  nextBackupTime?: number
}

export interface WebdavProfile {
  id: string
  name: string
  url: string
  username: string
  password: string
  isDefault: boolean
}

export interface RetrievalSetting {
  enabled: boolean
  embedding: { serviceId?: string; modelId?: string }
  rerank: { enabled: boolean; serviceId?: string; modelId?: string; topN: number }
}

/** The values are open where only the screen that remembers them reads them. */
export interface SettingsRecord {
  themeSource?: ThemeSource
  shouldUseDarkColors?: boolean
  language?: string
  tray?: { enabled: boolean }
  proxy?: ProxySetting
  backup?: BackupSetting
  webdav?: WebdavProfile[]
  whisper?: { path?: string }
  qaRetrieval?: RetrievalSetting
  /** Chats are in agent mode unless this is false. */
  chatUseAgentMode?: boolean
  /** The preset that goes before the questions. */
  chatAgentID?: string | null
  /** The user's own, as it stands with new annotations. */
  authorName?: string
  agentSkill?: { userRoot: string; useCodexLibrary: boolean }
  agentChatCached?: unknown
  translateCached?: unknown
  agentTranslateCached?: unknown
  agentTranscriptCached?: unknown
  agentTranscriptSegmentCached?: unknown
  TTSCached?: unknown
  /** Custom voices of earlier versions, which keep them in a file of their own since. */
  ttsVoiceCloneAssets?: unknown
}

/** How a setting reaches the user's other computers. A "new computer" is one where it still has its default. */
export type SettingTravel = 'syncAndBackup' | 'syncAndNewComputer' | 'newComputer' | 'never'

/**
 * Syncs and backups may come from a stranger. A setting that gives rights, starts programs, names files of this
 * computer or says where it connects therefore stays where the user has made it, and a backup doesn't replace the choice
 * of a service: it may bring services of its own.
 */
export const settingTravel: Record<keyof SettingsRecord, SettingTravel> = {
  themeSource: 'syncAndBackup',
  shouldUseDarkColors: 'never', // It follows from the theme and from this computer's system.
  language: 'syncAndBackup',
  tray: 'syncAndBackup',
  proxy: 'never',
  backup: 'never',
  webdav: 'newComputer',
  whisper: 'never',
  qaRetrieval: 'syncAndNewComputer',
  chatUseAgentMode: 'syncAndNewComputer',
  chatAgentID: 'syncAndBackup',
  authorName: 'syncAndBackup',
  agentSkill: 'never',
  agentChatCached: 'syncAndNewComputer',
  translateCached: 'syncAndNewComputer',
  agentTranslateCached: 'syncAndNewComputer',
  agentTranscriptCached: 'syncAndNewComputer',
  agentTranscriptSegmentCached: 'syncAndNewComputer',
  TTSCached: 'syncAndNewComputer',
  ttsVoiceCloneAssets: 'never', // They name recordings that stay on this computer.
}

/** The same for the options of plugins: these name programs that are started, and addresses of what they load. */
export const localPluginOptions: readonly string[] = ['programPath', 'modelBaseUrl']
