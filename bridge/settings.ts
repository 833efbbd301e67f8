// The settings of the user and the state that screens remember. The host stores them in one record.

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

/** A value has the type `unknown` if only the screen that stores it reads it. */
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
  /** Chats use agent mode unless this is false. */
  chatUseAgentMode?: boolean
  /** The preset that is sent before the questions. */
  chatAgentID?: string | null
  /** The user's name, which new annotations carry. */
  authorName?: string
  agentSkill?: { userRoot: string; useCodexLibrary: boolean }
  agentChatCached?: unknown
  translateCached?: unknown
  agentTranslateCached?: unknown
  agentTranscriptCached?: unknown
  agentTranscriptSegmentCached?: unknown
  TTSCached?: unknown
  /** The custom voices of earlier versions. Newer versions keep them in a separate file. */
  ttsVoiceCloneAssets?: unknown
}

/**
 * How a setting is carried to the user's other computers. A "new computer" is one where the setting still has its
 * default.
 */
export type SettingTravel = 'syncAndBackup' | 'syncAndNewComputer' | 'newComputer' | 'never'

/**
 * Syncs and backups may come from a stranger. So a setting that grants rights, starts programs, names files of this
 * computer or decides where it connects is only changed by the user. A backup doesn't replace the user's choice of a
 * service either, because it may bring services of its own.
 */
export const settingTravel: Record<keyof SettingsRecord, SettingTravel> = {
  themeSource: 'syncAndBackup',
  shouldUseDarkColors: 'never', // It is derived from the theme and this computer's system.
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
