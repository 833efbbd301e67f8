// Lists the AI services for chats, with the models that Ollama has at this moment, and chooses the one that answers.
import { CodedError } from '../../../base/errors/coded-error'
import type { AgentService, AgentServiceModel } from '../../../bridge/ai'
import { appLogger, type Handlers } from '../../host'
import {
  createService,
  deleteService,
  getAgentChatModels,
  getChatModels,
  getServiceAvailability,
  listServices,
  OLLAMA,
  pickUnchosen,
  requireWebAddress,
  updateService,
} from '../../plugins'
import { reply } from '../reply'
import { detectOllama } from './ollama'

export const serviceRequests = {
  'agent.getServices': () => reply('Failed to load services', listAgentServices),
  'agent.createService': (service) => reply('Failed to create service', () => createService(service ?? {})),
  'agent.updateService': (change) =>
    reply('Failed to update service', async () =>
      updateService(requireId(change?.serviceId), change.updatedService ?? {}),
    ),
  'agent.deleteService': (service) =>
    reply('Failed to delete service', async () => ({
      deleted: await deleteService(requireId(service?.serviceId)),
    })),
} satisfies Handlers

function requireId(serviceId: unknown): string {
  if (typeof serviceId !== 'string' || !serviceId.trim()) throw new Error('serviceId is required')
  return serviceId
}

export const listAgentServices = async (): Promise<AgentService[]> => (await askOllama()).services

/** Returns all services, and the address of the running Ollama if there is one. */
async function askOllama(): Promise<{ services: AgentService[]; address?: string }> {
  const services = await listServices()
  const ollama = services.find(({ id }) => id === OLLAMA)
  if (!ollama) return { services }
  const running = await detectOllama(ollama)
  const current = running ? await withModels(ollama, running.models) : asStopped(ollama)
  return {
    services: services.map((service) => (service === ollama ? current : service)),
    address: running?.address,
  }
}

const asStopped = (ollama: AgentService): AgentService => ({
  ...ollama,
  models: [],
  available: false,
  unavailableReason: 'Ollama service is not running',
  supportsAgent: false,
  supportsProvider: false,
})

async function withModels(ollama: AgentService, models: AgentServiceModel[]): Promise<AgentService> {
  if (!isSameModelList(ollama.models, models)) {
    // A failure to save is only logged: this list is correct anyway, and the next one saves again.
    await updateService(OLLAMA, { models }).catch((error) =>
      appLogger.error('Failed to save agent services:', error),
    )
  }
  const { unavailableReason, ...service } = { ...ollama, models }
  return { ...service, ...getServiceAvailability(service) }
}

const isSameModelList = (a: AgentServiceModel[], b: AgentServiceModel[]): boolean =>
  JSON.stringify(a.map(identityOf)) === JSON.stringify(b.map(identityOf))

const identityOf = ({ id, name, type, category, supportsTools }: AgentServiceModel) => [
  id,
  name,
  type,
  category,
  supportsTools,
]

export interface ServiceRuntime {
  service: AgentService
  modelId: string
}

export interface AgentProvider {
  id: string
  name: string
  apiBaseUrl: string
  model: string
  apiKey: string
}

/** What a service needs to be usable in a mode. `whenNone` is shown to the user. */
interface ModeRule {
  support: 'supportsProvider' | 'supportsAgent'
  modelsOf(service: AgentService): AgentServiceModel[]
  whenNone: string
}

const SERVICE_MODE: ModeRule = {
  support: 'supportsProvider',
  modelsOf: getChatModels,
  whenNone: 'No available service runtime. Please configure API key and endpoint first.',
}

const AGENT_MODE: ModeRule = {
  support: 'supportsAgent',
  modelsOf: getAgentChatModels,
  whenNone: 'No available AI service. Please configure API key and chat model first.',
}

/** Chooses the service and the model that answer a question in service mode. */
export const resolveServiceRuntime = (serviceId = '', modelId = ''): Promise<ServiceRuntime> =>
  resolveRuntime(SERVICE_MODE, serviceId.trim(), modelId.trim())

/** Chooses the service and the model that answer a question in agent mode. */
export async function resolveAgentProvider(serviceId = '', modelId = ''): Promise<AgentProvider> {
  const { service, modelId: model } = await resolveRuntime(AGENT_MODE, serviceId.trim(), modelId.trim())
  const { id, name, agentBaseURL, apiKey } = service
  requireWebAddress(agentBaseURL, id) // the agent's process would only say that it cannot connect
  return { id, name, apiBaseUrl: agentBaseURL, model, apiKey }
}

async function resolveRuntime(rule: ModeRule, serviceId: string, modelId: string): Promise<ServiceRuntime> {
  // A question to another service must not wait for an Ollama that doesn't answer.
  const { services, address } = serviceId === OLLAMA ? await askOllama() : { services: await listServices() }
  const service = chooseService(rule, services, serviceId)
  const models = rule.modelsOf(service)
  const model = modelId ? models.find(({ id }) => id === modelId) : models[0]
  if (!model) {
    throw new CodedError('modelUnavailable', { model: modelId, name: service.name, serviceId: service.id })
  }
  // Neither a sync nor the agent's tools can choose a service from a backup, so the user has.
  if (service.isRestored)
    await updateService(service.id, {}).catch((error) =>
      appLogger.error('Failed to save agent services:', error),
    )
  return {
    service: address ? { ...service, sdkBaseURL: address, agentBaseURL: address } : service,
    modelId: model.id,
  }
}

function chooseService(rule: ModeRule, services: AgentService[], serviceId: string): AgentService {
  const eligible = services.filter((service) => service.available && service[rule.support])
  const first = serviceId ? eligible[0] : pickUnchosen(eligible)
  if (!first) throw new CodedError('noService', {}, { message: rule.whenNone })
  if (!serviceId) return first
  const chosen = eligible.find(({ id }) => id === serviceId)
  if (chosen) return chosen
  const name = services.find(({ id }) => id === serviceId)?.name ?? serviceId
  throw new CodedError('serviceUnavailable', { name, serviceId })
}
