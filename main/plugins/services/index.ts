export {
  findRestored,
  getAgentChatModels,
  getChatModels,
  getEmbeddingModels,
  getRerankModels,
  getServiceAvailability,
  isLoopback,
  isServiceUsable,
  OLLAMA,
  OLLAMA_URL,
  pickUnchosen,
} from '../../host'
export { fetchService, jsonHeaders, receive, requireWebAddress, serviceEndpoint } from './fetch-service'
export { createService, deleteService, listServices, updateService } from './registry'
export { errorInAnswer, refusalOf, toServiceError, withoutKey } from './service-errors'
