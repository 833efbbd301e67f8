import { memoize } from 'es-toolkit'
import { findTranslationLanguage } from '../../../base/translation/languages'
import { textOf } from '../../../base/values'
import { formatFileSize, formatTimestamp } from '../../common/formats'
import { toDocumentLanguage } from '../../common/languages'
import type { FileTaskState } from '../../common/task-types'
import { instance, type LookUp } from '../../common/texts'

/** What a card says below the name. */
export function detailsOf({ fileData: { size }, createdAt, config }: FileTaskState, t: LookUp): string[] {
  const labelled = [
    [t('sivu731', '创建于'), formatTimestamp(createdAt)],
    [t('sivu715', '目标语言'), languageName(textOf(config.targetLang))],
    [t('sivu542', '模型'), textOf(config.provider)],
    [t('sivu716', '插件'), textOf(config.pluginName)],
    [t('sivu717', '声音'), textOf(config.voiceName)],
  ]
  return [
    typeof size === 'number' ? formatFileSize(size) : textOf(size),
    ...labelled.map(([label, value]) => value && `${label}: ${value}`),
  ].filter((detail): detail is string => Boolean(detail))
}

const languageNamesIn = memoize(
  (language: string) => new Intl.DisplayNames(toDocumentLanguage(language), { type: 'language' }),
)

function languageName(code: string): string {
  const tag = code && findTranslationLanguage(code)?.tag
  if (!tag) return code
  return languageNamesIn(instance.language).of(tag) ?? code
}
