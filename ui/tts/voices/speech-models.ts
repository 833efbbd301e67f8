// Lists the models of speech plugins for one purpose. Each plugin is asked once, and again when its models may have
// changed.
import { uniq } from 'es-toolkit'
import { observable, runInAction } from 'mobx'
import { isRecord, textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import { fetchPluginModelsByExec, isInstalledPluginModel, type PluginModelOption } from '../../plugins'

export interface SpeechModelList {
  isLoading: boolean
  /** The models that the user can choose, including those that are not installed yet. */
  models: PluginModelOption[]
  /** The names of missing models without which the plugin doesn't work. */
  missing: string[]
  error: string
}

type ModelCategory = 'voice-clone' | 'voice-design'

const LOADING: SpeechModelList = { isLoading: true, models: [], missing: [], error: '' }

export class SpeechModels {
  readonly #category: ModelCategory
  readonly #lists = observable.map<string, SpeechModelList>([], { deep: false })
  /** The newest request of each plugin, by plugin id. Replies to older ones are dropped. */
  readonly #requests = new Map<string, symbol>()
  readonly #stopListening: (() => void)[]

  constructor(category: ModelCategory) {
    this.#category = category
    this.#stopListening = [
      eventBus.on(customEvents.modelDownloadCompleted, () => this.reload()),
      eventBus.on(customEvents.updatePluginConfig, () => this.reload()),
    ]
  }

  dispose() {
    for (const stop of this.#stopListening) stop()
  }

  /** Returns undefined until `load` has been called for the plugin. */
  get(pluginId: string): SpeechModelList | undefined {
    return this.#lists.get(pluginId)
  }

  /** Requests the models of all known plugins again. */
  reload() {
    for (const pluginId of this.#requests.keys()) void this.load(pluginId)
  }

  async load(pluginId: string) {
    const request = Symbol(pluginId)
    this.#requests.set(pluginId, request)
    this.#show(pluginId, { ...(this.#lists.get(pluginId) ?? LOADING), isLoading: true })
    const { models, missingRequiredModels, error } = await fetchPluginModelsByExec(pluginId, {
      category: this.#category,
      filterItem: ({ isBuiltin, raw }) => {
        const category = isRecord(raw) ? textOf(raw.category) : ''
        return isBuiltin || !category || category === this.#category
      },
    })
    if (this.#requests.get(pluginId) !== request) return
    const missingParts = models.filter((model) => model.isBuiltin && !isInstalledPluginModel(model))
    this.#show(pluginId, {
      isLoading: false,
      models: models.filter(({ isBuiltin }) => !isBuiltin),
      missing: uniq([...missingRequiredModels, ...missingParts.map(({ name }) => name)]),
      error: models.length ? '' : error,
    })
  }

  #show(pluginId: string, list: SpeechModelList) {
    runInAction(() => this.#lists.set(pluginId, list))
  }
}

/** Returns the chosen model if it is installed, or else the first installed one; "" when there is none. */
export function installedModelOf({ models }: SpeechModelList, chosenId: string): string {
  const installed = models.filter(isInstalledPluginModel)
  return (installed.find(({ id }) => id === chosenId) ?? installed[0])?.id ?? ''
}
