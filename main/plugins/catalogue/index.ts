// The plugins that the application knows by id. A package with one of these ids inherits the fields that it doesn't
// set itself.
import type { PluginManifest } from '../../../bridge/plugins'
import { defaultPluginPackageBaseUrl, rewritePluginPackageUrl } from '../../host'
import { descriptions } from './descriptions'
import { kokoroVoices, microsoftVoices, qwen3Voices } from './voices'

const MAC = ['darwin']
const WINDOWS_AND_MAC = ['win32', 'darwin']

/**
 * Ties the catalogue to the descriptions: an entry whose id has no texts doesn't compile.
 */
type Id = keyof typeof descriptions
type LinkField = 'link' | 'winLink' | 'macLink'

/**
 * Pairs a link field with the field for the digest of the same package. A link field that is added
 * to the type must be added here too.
 */
const DIGEST_FIELDS = { link: 'fileHash', winLink: 'winFileHash', macLink: 'macFileHash' } as const

/**
 * The digests are empty because no package server is known to have these files. A package without a digest can't be
 * installed.
 */
function entry(
  pluginId: Id,
  version: string,
  fields: Partial<PluginManifest>,
  { links = ['link'], suffix = '' }: { links?: LinkField[]; suffix?: string } = {},
): PluginManifest {
  const url = rewritePluginPackageUrl(`${defaultPluginPackageBaseUrl}/${pluginId}@${version}${suffix}.zevar`)
  // With `winLink` and `macLink`, as for GoogleAI, this gives four fields: the two links, which
  // share one URL, and their two digest fields.
  const packageFields = links.flatMap((field) => [
    [field, url],
    [DIGEST_FIELDS[field], ''],
  ])
  // The order of the spreads matters. The package fields come after the default `link`, which
  // would otherwise replace the real one, and the entry's own fields come last, so that Kokoro can
  // narrow `platforms` and others can set a `title`.
  return {
    pluginId,
    version,
    title: pluginId,
    description: descriptions[pluginId].en,
    descriptionLangs: descriptions[pluginId],
    main: 'index.js',
    importType: 'module',
    author: 'Sivu Team',
    platforms: WINDOWS_AND_MAC,
    link: '',
    ...Object.fromEntries(packageFields),
    ...fields,
  }
}

/**
 * The value need not be the plugin's id: Kokoro's is `KokoroTTS`. Without a label the value is
 * shown.
 */
const provider = (value: string, label = value) => ({ value, label })
/**
 * Changes only the file name; the URL still goes into `link`.
 */
const MAC_PACKAGE = { suffix: '-mac' }

/**
 * A plugin with two uses lists both in `category`, separated by a comma, as in `translation,tts`.
 */
export const builtinPlugins: readonly PluginManifest[] = [
  entry(
    'Qwen3TTS',
    '1.0.3',
    {
      title: 'Qwen3-TTS',
      category: 'tts',
      categoryName: 'tts',
      needModel: true,
      cloneVoice: true,
      homepage: '',
      source: '',
      voices: qwen3Voices,
    },
    MAC_PACKAGE,
  ),
  entry(
    'GoogleAI',
    '1.0.11',
    {
      title: 'Google Translate',
      category: 'translation',
      provider: provider('GoogleAI', 'Google Translate'),
    },
    { links: ['winLink', 'macLink'] },
  ),
  entry('Kokoro', '1.0.8', {
    category: 'tts',
    platforms: MAC,
    provider: provider('KokoroTTS', 'Kokoro TTS'),
    voices: kokoroVoices,
  }),
  entry('MicrosoftAI', '1.0.12', {
    title: 'Microsoft Edge',
    category: 'translation,tts',
    provider: provider('MicrosoftAI', 'Microsoft Edge'),
    voices: microsoftVoices,
  }),
  entry('Ytdlp', '1.0.3', { category: '' }, { links: ['macLink'] }),
  entry(
    'Whisper',
    '1.0.5',
    {
      title: 'WhisperCpp',
      category: 'asr',
      arch: ['arm64', 'x64'],
      needModel: true,
      provider: provider('Whisper', 'WhisperCpp'),
      features: ['Transcript'],
      configuration: [],
      homepage: '',
      source: '',
    },
    MAC_PACKAGE,
  ),
  entry('Parakeet', '1.0.3', { category: 'asr', needModel: true }, MAC_PACKAGE),
  entry('PDF2ZH', '2.0.11', { category: 'pdfTranslate', provider: provider('PDF2ZH') }, MAC_PACKAGE),
  entry('mineruCloud', '1.0.0', {
    title: 'Mineru Cloud',
    category: 'pdfParse',
    provider: provider('mineruCloud'),
    configuration: [],
  }),
  entry('PDF2MD', '1.0.0', {
    category: 'pdfParse',
    platforms: MAC,
    needModel: true,
    provider: provider('PDF2MD'),
  }),
]
