// The host's AI services in memory.
import type { AgentService, AgentServiceInput, AgentServiceModel } from '../../bridge/ai'
import type { Answers } from './fake-host'

/**
 * Holds complete services: whatever the constructor, a creation or an update receives goes through
 * `complete` first. Changes replace the list instead of altering it.
 */
export class FakeServices {
  services: AgentService[]
  /** If set, every change fails with this message. */
  failure = ''

  constructor(...services: AgentServiceInput[]) {
    this.services = services.map(complete)
  }

  /**
   * The handlers read `services` and `failure` when they are called, so a test can change both
   * after passing the answers on.
   */
  get answers() {
    return {
      'agent.getServices': () => ({ success: true, data: this.services }),
      'agent.createService': (given = {}) =>
        this.#change(() => {
          const service = complete({ ...given, custom: true })
          this.services = [...this.services, service]
          return service
        }),
      'agent.updateService': ({ serviceId, updatedService }) =>
        this.#change(() => {
          // The entry is rebuilt from the given fields alone, so a field left out gets its default
          // and not its former value. The id stays that of the request.
          const changed = complete({ ...updatedService, id: serviceId })
          this.services = this.services.map((service) => (service.id === serviceId ? changed : service))
          return changed
        }),
      'agent.deleteService': ({ serviceId }) =>
        this.#change(() => {
          this.services = this.services.filter(({ id }) => id !== serviceId)
          return { deleted: true }
        }),
    } satisfies Answers
  }

  #change<T>(change: () => T) {
    // Checked before the change runs, so a failed request leaves the services as they were.
    if (this.failure) return { success: false as const, error: { message: this.failure } }
    return { success: true as const, data: change() }
  }
}

function complete(given: AgentServiceInput): AgentService {
  const { id = '', needApiKey = true, apiKey = '', sdkBaseURL = '' } = given
  // A service is usable with a key, or without one if `needApiKey` is false. `available` and
  // `supportsProvider` are set from this after the given fields, so the input cannot override
  // them.
  const isUsable = Boolean(apiKey || !needApiKey)
  return {
    name: id,
    provider: id,
    description: '',
    agentBaseURL: '',
    imageBaseURL: '',
    chatStrategy: 'openai',
    imageStrategy: 'https',
    custom: false,
    ...given,
    id,
    needApiKey,
    apiKey,
    sdkBaseURL,
    models: (given.models ?? []).map((model) => ({
      name: model.id,
      type: 'chat',
      category: model.type ?? 'chat',
      supportsTools: true,
      supportsImageGeneration: false,
      ...model,
    })) as AgentServiceModel[],
    available: isUsable,
    supportsAgent: false,
    supportsProvider: isUsable,
  }
}
