// The choice of source and languages for translating texts, shared by the panel and the quick-translate window.
import { useState } from 'react'
import { type AgentService, filterServicesByModelType } from '../../common/ai-services'
import { generatepid } from '../../common/ids'
import { useAgentServices } from '../../common/service-selector/agent-services'
import type { SettingStore } from '../../common/setting-store'
import { type LanguageChoice, toLanguageChoice } from '../../common/translation-languages'
import type { PluginStore } from '../../plugins'
import { readLastChoice } from '../form/last-choice'
import type { TranslateStartParams } from '../params'
import { sourceLanguageOf } from '../service/types'
import { listPluginSources, resolveSource, type SourceChoice, type Sources } from './sources'

export interface TranslationChoice {
  sources: Sources
  /** All services, usable or not. Undefined until the host has answered, and so is `source`. */
  allServices: AgentService[] | undefined
  /**
   * Also undefined after loading if the chosen or remembered source is gone or there is none;
   * callers must then block the start.
   */
  source: SourceChoice | undefined
  languages: LanguageChoice
  setSource(source: SourceChoice): void
  setLanguages(languages: LanguageChoice): void
}

/** The choice, for components inside `observer`. */
export function useTranslationChoice(
  pluginStore: Pick<PluginStore, 'mainConfig' | 'isDisabled'>,
  { settings }: Pick<SettingStore, 'settings'>,
): TranslationChoice {
  // Stays undefined while the host has not answered, which is kept apart from an empty list.
  const { services: allServices } = useAgentServices()
  // Holds only what the user picks here. Until then the source is worked out from the settings in
  // each render.
  const [picked, setSource] = useState<SourceChoice>()
  const [languages, setLanguages] = useState<LanguageChoice>()
  const sources = {
    plugins: listPluginSources(pluginStore, settings.language ?? 'en'),
    services: filterServicesByModelType(allServices ?? [], 'chat'),
  }
  const { cached, agentCached } = readLastChoice(settings)
  // The general record is used if any of its three language fields is filled, otherwise the record
  // of the AI services.
  const lastSourceLang = sourceLanguageOf(
    cached.sourceLanguage || cached.sourceLang || cached.formLanguage ? cached : agentCached,
  )
  // Resolving waits for the services; with the empty list used until then, a remembered service
  // would look deleted. The target language is read from the service record alone, which works for
  // plugins because `rememberChoice` writes it there for both kinds.
  return {
    sources,
    allServices,
    source: allServices && resolveSource(sources, picked, settings),
    languages: languages ?? toLanguageChoice(lastSourceLang, agentCached.lang),
    setSource,
    setLanguages,
  }
}

/**
 * Writes both records that `resolveSource` reads, so that they agree on the last source.
 */
export function rememberChoice(
  settingStore: Pick<SettingStore, 'updateSetting'>,
  { kind, id, modelId }: SourceChoice,
  { sourceLang: sourceLanguage, targetLang: lang }: LanguageChoice,
) {
  // A plugin clears the service fields, so no older service remains beside it. The second record
  // stores either kind of id as `pluginId`, and there `providerType` tells whether it is a
  // plugin's.
  const source = kind === 'plugin' ? { serviceId: '', modelId: '', pluginId: id } : { serviceId: id, modelId }
  settingStore.updateSetting('agentTranslateCached', { ...source, lang, sourceLanguage, sourceKind: kind })
  settingStore.updateSetting('translateCached', {
    pluginId: id,
    modelName: modelId,
    lang,
    sourceLanguage,
    providerType: kind,
  })
}

/**
 * For the target "zh_cn" and the service "my-service" this gives "zh_cn-my-service". The model and
 * the source language are not part of it, so changing them still finds the same stored
 * translation.
 */
export const translateIdOf = ({ id }: SourceChoice, { targetLang }: LanguageChoice) => `${targetLang}-${id}`

/**
 * Call it once for each start, because every call creates a new `signalId`.
 */
export function toStartParams(
  source: SourceChoice,
  languages: LanguageChoice,
  fields: Partial<TranslateStartParams> = {},
): TranslateStartParams {
  const { kind, id, modelId } = source
  // The id and the model are given under both names, whichever kind the source is. `fields` comes
  // last and overrides the defaults, even with a value that is undefined.
  return {
    fileId: undefined,
    lang: languages.targetLang,
    sourceLanguage: languages.sourceLang,
    pluginId: id,
    serviceId: id,
    modelName: modelId,
    modelId,
    useServiceRuntime: kind === 'service',
    providerType: kind,
    isPlugin: kind === 'plugin',
    translateId: translateIdOf(source, languages),
    signalId: generatepid(),
    glossary: '',
    useGlossary: false,
    forceRetranslate: false,
    replaceOriginal: false,
    ...fields,
  }
}
