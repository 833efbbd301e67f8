// Model data that the engine and its screen share.

export const DEFAULT_MODEL_BASE_URL = 'https://huggingface.co/ggerganov/whisper.cpp/resolve/main'

export const downloadLinkOf = (id: string, baseUrl?: string): string =>
  `${(baseUrl || DEFAULT_MODEL_BASE_URL).replace(/\/+$/, '')}/${encodeURIComponent(id)}`

export interface ListedModel {
  id: string
  name: string
  engine: 'whisper.cpp' | 'pocketsphinx' | 'service'
  status: 'downloaded' | 'not-downloaded'
  /** In bytes. 0 for a model that is not a file of ours. */
  size: number
  supportLangs: string
  /** The model is part of its program. It is chosen only if there is no other one. */
  isBuiltin?: true
  /** Empty for a model that can't be downloaded. */
  downloadLink: string
}

export interface ModelList {
  models: ListedModel[]
  /** The folder with the Whisper models. */
  folder: string
}
