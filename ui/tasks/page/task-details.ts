import { uniq } from 'es-toolkit'
import { toInterfaceLanguage } from '../../../base/interface-languages'
import { languageName } from '../../../base/language-name'
import { findTranslationLanguage } from '../../../base/translation/languages'
import { textOf } from '../../../base/values'
import { formatFileSize, formatTimestamp } from '../../common/formats'
import type { FileTaskState } from '../../common/task-types'
import { currentLanguage, type LookUp } from '../../common/texts'
import { languageLabel } from '../../common/translation-languages'
import type { OpenRecord } from '../../common/types'
import { paragraphsOf } from '../kinds/speech'

/** The details that a card shows below the task's name. `names` holds the names of plugins and services by their ids. */
export function detailsOf(
  { fileData: { size }, createdAt, config, result }: FileTaskState,
  names: ReadonlyMap<string, string>,
  t: LookUp,
): string[] {
  const [targetLang, provider] = [textOf(config.targetLang), textOf(config.provider)]
  const labelled = [
    [t('sivu731', '创建于'), formatTimestamp(createdAt)],
    [t('sivu715', '目标语言'), languageLabel(t, findTranslationLanguage(targetLang)?.code ?? targetLang)],
    [t('sivu542', '模型'), names.get(provider) ?? provider],
    [t('sivu716', '插件'), textOf(config.pluginName) && pluginNameOf(config, names, t)],
    [t('sivu717', '声音'), textOf(config.voiceName) && voiceNameOf(config, t)],
    [t('sivu537', '语言'), spokenLanguageOf(result)],
  ]
  return [
    typeof size === 'number' ? formatFileSize(size) : textOf(size),
    ...labelled.map(([label, value]) => value && `${label}: ${value}`),
  ].filter((detail): detail is string => Boolean(detail))
}

/** The stored name is in the language in which the task was created, so it is used only for plugins that are gone. */
function pluginNameOf(config: OpenRecord, names: ReadonlyMap<string, string>, t: LookUp): string {
  const [name, ...others] = uniq(speakersOf(config).map(({ pluginId }) => names.get(textOf(pluginId))))
  if (others.length) return t('sivu1272', '多角色配音')
  return name ?? textOf(config.pluginName)
}

const voiceNameOf = (config: OpenRecord, t: LookUp): string =>
  uniq(speakersOf(config).map(({ voiceName }) => voiceName)).length > 1
    ? t('sivu1273', '多声音')
    : textOf(config.voiceName)

/** Returns the voice settings of each paragraph, or those of the whole text. */
function speakersOf(config: OpenRecord): OpenRecord[] {
  const paragraphs = paragraphsOf(config)
  return paragraphs.length ? paragraphs.map(({ ttsSettings }) => ttsSettings) : [config]
}

/** Speech recognition knows more languages than the translation list, so the name comes from the browser. */
function spokenLanguageOf(result: OpenRecord | undefined): string {
  const code = textOf(result?.language)
  return code && languageName(code, toInterfaceLanguage(currentLanguage()))
}
