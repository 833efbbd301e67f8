export { OLLAMA, OLLAMA_URL } from './default-services'
export { fetchService, isLoopback, jsonHeaders, receive, serviceEndpoint, withoutKey } from './fetch-service'
export * from './models'
export { createService, deleteService, listServices, updateService } from './registry'
