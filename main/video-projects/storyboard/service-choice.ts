// Chooses the AI service and model for the texts and for the pictures of a video.
import type { AgentService, AgentServiceModel } from '../../../bridge/ai'
import { getChatModels, isServiceUsable, pickUnchosen } from '../../plugins'

/**
 * `chooseService` throws rather than return an empty `modelId` or `endpoint`.
 */
export interface ServiceChoice {
  service: AgentService
  modelId: string
  endpoint: string
}

/**
 * Holds everything in which the choice of a chat service differs from that of an image service, so
 * that both go through the same steps in `chooseService`.
 */
interface ChoiceRule {
  modelsOf(service: AgentService): AgentServiceModel[]
  endpointOf(service: AgentService): string
  isCandidate(service: AgentService): boolean
  messages: {
    noCandidate: string
    noService(name: string): string
    noModel(model: string, service: string): string
    noEndpoint(service: string): string
    noModelId(service: string): string
  }
}

const chat: ChoiceRule = {
  modelsOf: getChatModels,
  endpointOf: ({ sdkBaseURL }) => sdkBaseURL.trim(),
  // Only an explicit `false` excludes a service; a missing value counts as support.
  isCandidate: ({ supportsProvider }) => supportsProvider !== false,
  messages: {
    noCandidate: 'No available AI service. Please configure an API key, endpoint, and chat model first.',
    noService: (name) => `Service "${name}" is currently unavailable.`,
    noModel: (model, service) => `Model "${model}" is currently unavailable for service "${service}".`,
    noEndpoint: (service) => `Service "${service}" service endpoint is empty.`,
    noModelId: (service) => `Service "${service}" has no service chat model.`,
  },
}

const images: ChoiceRule = {
  modelsOf: ({ models }) => models.filter(({ supportsImageGeneration }) => supportsImageGeneration),
  // An image address of its own wins; a blank one falls back to the general address.
  endpointOf: ({ imageBaseURL, sdkBaseURL }) => imageBaseURL.trim() || sdkBaseURL.trim(),
  // Refers to `images` itself, which works because the function runs only after the constant has
  // been set.
  isCandidate: (service) => images.endpointOf(service) !== '',
  messages: {
    noCandidate: 'No available image generation model. Please configure an image model first.',
    noService: (name) => `Image service "${name}" is currently unavailable.`,
    noModel: (model, service) => `Image model "${model}" is currently unavailable for service "${service}".`,
    noEndpoint: (service) => `Service "${service}" image endpoint is empty.`,
    noModelId: (service) => `Service "${service}" has no image generation model.`,
  },
}

type Choose = (services: AgentService[], serviceId?: string, modelId?: string) => ServiceChoice

export const resolveHyperframesChatService: Choose = (...request) => chooseService(chat, ...request)
export const resolveImageService: Choose = (...request) => chooseService(images, ...request)

/** Without an id, the first usable service or model is chosen. */
function chooseService(
  { modelsOf, endpointOf, isCandidate, messages }: ChoiceRule,
  services: AgentService[],
  serviceId = '',
  modelId = '',
): ServiceChoice {
  const [wantedService, wantedModel] = [serviceId.trim(), modelId.trim()]
  // The length check guarantees that each candidate has at least one model, which `models[0]`
  // relies on below.
  const candidates = services.filter(
    (service) =>
      service.available !== false &&
      isServiceUsable(service) &&
      modelsOf(service).length &&
      isCandidate(service),
  )
  // When a service is wanted, `first` only tells whether there is any candidate. An empty list is
  // therefore reported as missing configuration, not as a problem of the wanted service.
  const first = wantedService ? candidates[0] : pickUnchosen(candidates)
  if (!first) throw new Error(messages.noCandidate)
  // There is no switch to another service: a wanted one that isn't a candidate ends in an error.
  const service = wantedService ? candidates.find(({ id }) => id === wantedService) : first
  // The name is looked up among all services, because the wanted one was just not found among the
  // candidates. An unknown id is shown as it is.
  if (!service)
    throw new Error(
      messages.noService(
        nameOf(
          services.find(({ id }) => id === wantedService),
          wantedService,
        ),
      ),
    )
  const name = nameOf(service, service.id)
  const models = modelsOf(service)
  // The search covers only the models that fit the rule, so a chat model requested for pictures is
  // reported as unavailable even though the service has it.
  const model = wantedModel ? models.find(({ id }) => id === wantedModel) : models[0]
  if (!model) throw new Error(messages.noModel(wantedModel, name))
  const endpoint = endpointOf(service)
  if (!endpoint) throw new Error(messages.noEndpoint(name))
  if (!model.id) throw new Error(messages.noModelId(name))
  return { service, modelId: model.id, endpoint }
}

/**
 * `||` also replaces an empty name by the id.
 */
const nameOf = (service: AgentService | undefined, id: string) => service?.name || id
