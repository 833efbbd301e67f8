// The service and model that a chat panel uses.
import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import {
  type AgentService,
  getServiceModelsByType,
  listSelectableServices,
  normalizeQARetrievalSettings,
  pickPreferredServiceModel,
  type QARetrievalSettings,
} from '../common/ai-services'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import { loadAgentServices } from '../common/service-selector/agent-services'
import { rememberServiceChoice, serviceMemoryKey } from '../common/service-selector/remembered-choice'
import type { SettingStore } from '../common/setting-store'
import type { ChatMode } from './types'

type Settings = Pick<SettingStore, 'settings' | 'updateSetting'>

interface CachedChoice {
  serviceId?: string
  modelId?: string
}

export class ServiceChoice {
  /** All services that the host knows, usable or not. */
  aiServices: readonly AgentService[] = []
  serviceId = ''
  modelId = ''
  /** Whether the first attempt to load the services has ended. */
  isLoaded = false
  readonly #host: Sivu
  readonly #settings: Settings
  #loadCount = 0

  constructor(host: Sivu, settings: Settings) {
    this.#host = host
    this.#settings = settings
    makeObservable(this, {
      aiServices: observableRef,
      serviceId: observableRef,
      modelId: observableRef,
      isLoaded: observableRef,
      usable: computed,
      retrieval: computed,
    })
  }

  /** Loads the services now, and whenever they or the mode change. Returns a function that ends this. */
  connect(): () => void {
    const load = () => void this.load()
    eventBus.on(customEvents.agentServicesUpdated, load)
    const stopReaction = reaction(() => this.mode, load, { fireImmediately: true })
    return () => {
      eventBus.off(customEvents.agentServicesUpdated, load)
      stopReaction()
    }
  }

  get mode(): ChatMode {
    return this.#settings.settings.chatUseAgentMode === false ? 'service' : 'agent'
  }

  setMode(mode: ChatMode) {
    this.#settings.updateSetting('chatUseAgentMode', mode === 'agent')
  }

  get retrieval(): QARetrievalSettings {
    return normalizeQARetrievalSettings(this.#settings.settings.qaRetrieval)
  }

  /** The services that can answer in the current mode, each with its models for chats. */
  get usable(): AgentService[] {
    return this.#usableIn(this.mode)
  }

  /** Whether no service supports agent mode, but one supports normal mode. */
  get needsNormalMode(): boolean {
    return this.usable.length === 0 && this.#usableIn('service').length > 0
  }

  get chosen() {
    const service = this.aiServices.find(({ id }) => id === this.serviceId)
    const model = getServiceModelsByType(service, 'chat').find(({ id }) => id === this.modelId)
    return { service, model }
  }

  /** Called when the user chooses a service. The choice is stored for the next time. */
  choose(serviceId: string, modelId: string) {
    this.#set(serviceId, modelId)
    const { service, model } = this.chosen
    if (!service || !model) return
    this.#settings.updateSetting('agentChatCached', { serviceId, modelId })
    // Other selectors for the same purpose start with this choice.
    rememberServiceChoice(serviceMemoryKey('chat', needsOf(this.mode)), { serviceId, modelId })
  }

  /** Loads the services. Selects the last choice, even if it is not usable, or the first usable service. */
  async load() {
    const count = ++this.#loadCount
    const services = await loadAgentServices(this.#host)
    if (count !== this.#loadCount) return
    const cached = (this.#settings.settings.agentChatCached ?? {}) as CachedChoice
    runInAction(() => {
      this.aiServices = services
      this.isLoaded = true
      const picked = pickPreferredServiceModel(this.usable, cached.serviceId, cached.modelId)
      this.#set(picked?.service.id ?? cached.serviceId ?? '', picked?.model.id ?? cached.modelId ?? '')
    })
  }

  openAgentServiceSettings = () => eventBus.emit(customEvents.showSetting, { tab: 'agentService' })
  openRetrievalSettings = () =>
    eventBus.emit(customEvents.showSetting, { tab: 'agentService', agentServiceView: 'retrieval' })

  #usableIn(mode: ChatMode): AgentService[] {
    return listSelectableServices(this.aiServices, 'chat', needsOf(mode))
  }

  #set(serviceId: string, modelId: string) {
    runInAction(() => {
      this.serviceId = serviceId
      this.modelId = modelId
    })
  }
}

const needsOf = (mode: ChatMode) =>
  mode === 'agent' ? { requireAgentSupport: true } : { requireProviderSupport: true }

export const supportsMode = (
  mode: ChatMode,
  service?: Partial<AgentService>,
  model?: { supportsTools?: boolean },
): boolean =>
  mode === 'agent'
    ? service?.supportsAgent !== false && model?.supportsTools !== false
    : service?.supportsProvider !== false
