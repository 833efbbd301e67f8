// The parameters and results of the translation service.
import type { PluginTranslateReply } from '../../../bridge/plugins'

/** The names under which callers pass the source language. The first one that is set counts. */
export interface SourceLanguageFields {
  sourceLanguage?: string
  sourceLang?: string
  formLanguage?: string
  fromLanguage?: string
}

export interface PluginTranslateRequest extends SourceLanguageFields {
  inputs?: readonly (string | { text: string })[]
  targetLanguage?: string
  /** Used when `targetLanguage` is missing. */
  lang?: string
  serviceId?: string
  modelId?: string
  modelName?: string
  prompt?: string
  glossary?: string
  useGlossary?: boolean
  /** Identifies the call in `stop` and in progress events. */
  signalId?: string
  useServiceRuntime?: boolean
  providerType?: 'plugin' | 'service'
  isPlugin?: boolean
  temperature?: number
  maxCharsPerBatch?: number
  config?: { maxTokens?: number | null }
}

/** Included in progress events, which are emitted only with a `fileId`. */
export interface TranslateCallOptions {
  fileId?: string
  signalId?: string
  translateId?: string
  isStream?: boolean
  [field: string]: unknown
}

/** An AI service returns one `{ text }` for each input. A plugin's reply is passed on unchecked. */
export type PluginTranslateResult = PluginTranslateReply

export const sourceLanguageOf = (fields: SourceLanguageFields): string =>
  (fields.sourceLanguage || fields.sourceLang || fields.formLanguage || fields.fromLanguage)?.trim() || 'auto'
