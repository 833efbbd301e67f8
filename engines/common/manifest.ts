// Defines the default export of an engine's `manifest.ts`. The build runs that file and adds the version.
import type { PluginManifest } from '../../base/plugin/manifest'
import type { Text } from './text'

interface EngineFacts extends Pick<PluginManifest, 'voices' | 'cloneVoice' | 'features'> {
  pluginId: string
  title: Text
  /** Says which data leaves the computer. */
  description: Text
  category: 'asr' | 'tts' | 'pdfParse' | 'pdfTranslate' | ''
  needModel: boolean
}

/**
 * Sets every field, even to an empty value, since missing fields would be filled in from the catalogue's entry of the
 * same id.
 */
export const defineManifest = ({ title, description, ...facts }: EngineFacts) => ({
  title: title.en,
  titleLangs: title,
  description: description.en,
  descriptionLangs: { ...description, ko: null },
  categoryName: facts.category,
  provider: { value: facts.pluginId, label: title.en },
  main: 'index.js',
  author: 'Sivu Team',
  platforms: ['linux', 'darwin', 'win32'],
  cloneVoice: false,
  voices: [],
  features: [],
  configuration: [],
  models: [],
  homepage: '',
  source: '',
  link: '',
  winLink: '',
  macLink: '',
  fileHash: '',
  winFileHash: '',
  macFileHash: '',
  ...facts,
})
