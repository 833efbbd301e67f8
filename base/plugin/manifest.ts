// A plugin's `manifest.json`, an entry of a plugin list, and the record of an installed plugin.

/** By language: `zh`, `en`, `zh_tw`, `ja`. */
export type LocalizedText = Partial<Record<string, string>>

export interface PluginVoice {
  value: string
  label?: string
  labelLangs?: LocalizedText
  /** The transcript of the voice's reference sample. */
  refText?: string
  language?: string
  gender?: string
  [field: string]: unknown
}

/** A plugin counts as set up when its stored settings have a value for every required key. */
interface PluginSettingDescriptor {
  key: string
  required?: boolean
  [field: string]: unknown
}

/** Fields that the host doesn't know are kept. */
export interface PluginManifest {
  pluginId: string
  version: string
  title?: string
  titleLangs?: LocalizedText
  description?: string
  descriptionLangs?: LocalizedText
  /** "tts", "translation", "asr", "pdfTranslate", "pdfParse", several joined by commas, or empty. */
  category?: string
  categoryName?: string
  main?: string
  platforms?: string[]
  arch?: string[]
  importType?: string
  link?: string
  winLink?: string
  macLink?: string
  fileHash?: string
  winFileHash?: string
  macFileHash?: string
  forceUpdate?: boolean
  needModel?: boolean
  cloneVoice?: boolean
  provider?: { value: string; label: string }
  voices?: PluginVoice[]
  features?: string[]
  configuration?: PluginSettingDescriptor[]
  models?: unknown[]
  agentCapabilityFile?: string
  capabilityFile?: string
  skillCapabilityFile?: string
  author?: string
  homepage?: string
  source?: string

  // Only the host sets these five, on installed plugins.
  localIcon?: string
  componentPath?: string
  pluginDir?: string
  isInstalled?: boolean
  /** The user has imported it from a file. */
  isForeign?: boolean

  [field: string]: unknown
}

export interface InstalledPlugin extends PluginManifest {
  pluginDir: string
  isInstalled: true
}
