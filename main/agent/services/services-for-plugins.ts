// Gives plugins access to the user's AI services. Address, key and proxy are added here, so that no plugin sees a key.
import { CodedError } from '../../../base/errors/coded-error'
import type { AiServices } from '../../../base/plugin/host-tools'
import type { AgentService } from '../../../bridge/ai'
import {
  fetchService,
  getChatModels,
  isServiceUsable,
  listServices,
  OLLAMA,
  serviceEndpoint,
  toServiceError,
} from '../../plugins'
import { streamServiceChat } from '../chat/service-chat'
import { listAgentServices, resolveServiceRuntime } from './services'

export const aiServices: AiServices = {
  async list() {
    // Ollama can pass `isConfigured` while it is stopped, so it must also have answered just now.
    const services = (await listAgentServices()).filter(
      (service) => isConfigured(service) && (service.id !== OLLAMA || service.available),
    )
    // Copies single fields instead of passing the service on, which keeps key and address out of
    // the result.
    return services.map((service) => ({
      id: service.id,
      name: service.name,
      chatModels: getChatModels(service).map(({ id, name }) => ({ id, name })),
      ...(service.isRestored && { isRestored: true }),
    }))
  },

  async fetch(serviceId, path, init = {}) {
    // Reads the stored services, so a request doesn't wait for Ollama to be detected.
    const service = (await listServices()).find(({ id }) => id === serviceId)
    if (!service || !isConfigured(service)) {
      throw new CodedError('serviceUnavailable', { name: service?.name ?? serviceId, serviceId })
    }
    // Without the slash, the path could change the host.
    if (!path.startsWith('/')) throw new Error('The path must begin with "/"')
    const { apiKey, sdkBaseURL } = service
    // The stored address may already name the chat endpoint. An ending such as
    // "/v1/chat/completions/" is cut to "/v1" before the plugin's path is added.
    const url = serviceEndpoint(sdkBaseURL.replace(/\/chat\/completions\/*$/, ''), path)
    const headers = { ...init.headers, ...(apiKey && { Authorization: `Bearer ${apiKey}` }) }
    try {
      // Only these three options and the headers are passed on; anything else in `init` is
      // dropped.
      const { method, body, signal } = init
      const response = await fetchService(url, { method, body, signal, headers })
      // Reads the whole body first, because a key can only be replaced reliably in the complete
      // text. The plugin therefore gets no partial data.
      const content = Buffer.from(await response.arrayBuffer())
      // Some services repeat a refused API key in their error message.
      const shown = response.ok || !apiKey ? content : String(content).replaceAll(apiKey, '***')
      // An empty body has to become null: `Response` throws if a status such as 204 comes with a
      // body, even an empty one.
      return new Response(content.length ? shown : null, {
        status: response.status,
        statusText: response.statusText,
        headers: [...response.headers],
      })
    } catch (error) {
      throw toServiceError(error, service)
    }
  },

  async complete(
    { serviceId, modelId, system, messages, temperature },
    signal = new AbortController().signal,
  ) {
    // An omitted id leaves the choice to the resolver, which takes the first chat model of the
    // service. It throws if nothing fits.
    const runtime = await resolveServiceRuntime(serviceId, modelId)
    const request = { scene: 'translation', system, messages, temperature } as const
    let reply = ''
    // Pieces are collected until the stream ends. If it fails midway, the error is thrown and the
    // partial reply is lost.
    for await (const piece of streamServiceChat(runtime, request, signal)) reply += piece
    return reply
  },
}

const isConfigured = (service: AgentService) => service.sdkBaseURL !== '' && isServiceUsable(service)
