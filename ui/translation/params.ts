// The parameters that the panels hand to the readers that show them.
import type { LibraryFileRecord } from '../common/types'

export type ReadingMode = 'original' | 'translated' | 'bilingual'
export type ExportMode = Exclude<ReadingMode, 'original'>

/** A web page that is not in the library has no path. */
export type PanelDocument = Pick<LibraryFileRecord, 'fileId'> &
  Partial<Pick<LibraryFileRecord, 'name' | 'path' | 'workspaceId' | 'classify'>>

export interface TranslateStartParams {
  fileId: string | undefined
  /** The target language. */
  lang: string
  sourceLanguage: string
  /** Both hold the id of the plugin or of the AI service. */
  pluginId: string
  serviceId: string
  /** Both hold the model's id; "default" for a plugin. */
  modelName: string
  modelId: string
  useServiceRuntime: boolean
  providerType: 'plugin' | 'service'
  isPlugin: boolean
  translateId: string
  /** New for every start. */
  signalId: string
  prompt?: string
  glossary: string
  useGlossary: boolean
  /** The stored translation is complete and shall be made anew. Otherwise a run translates only what is missing. */
  forceRetranslate: boolean
  replaceOriginal: boolean
}

/** A stored translation that the user wants to see. The original without a current translation has only `viewMode`. */
export interface TranslateViewParams {
  viewMode: ReadingMode
  fileId?: string
  lang?: string
  pluginId?: string
  translateId?: string
  /** The bilingual file of a whole-document translation. */
  path?: string
  isPlugin?: boolean
  isAbsPath?: boolean
}

export interface TranslateDeletion<Contents> {
  /** The stored translations without the deleted one. */
  translateContents: Contents
  translateId: string
  fileId: string | undefined
  /** The keys to remove from the stored map, which may be newer than `translateContents`. */
  deletedKeys: string[]
}
