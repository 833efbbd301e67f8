// An engine's `manifest.ts` exports one of these as default. The build runs it and adds the version.
import type { PluginManifest } from '../../base/plugin/manifest'
import type { Text } from './text'

interface EngineFacts extends Pick<PluginManifest, 'voices' | 'cloneVoice' | 'features'> {
  pluginId: string
  title: Text
  /** Says what leaves the machine. */
  description: Text
  category: 'asr' | 'tts' | 'pdfParse' | 'pdfTranslate' | ''
  needModel: boolean
}

/** Sets every field, empty ones too: what a manifest leaves out, the catalogue's entry of the same id would fill in. */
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
