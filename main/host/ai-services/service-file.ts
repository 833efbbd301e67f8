// Reads the file in which the user's AI services are stored.
import { partition } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import type { StoredAgentService } from '../../../bridge/ai'
import { revealKey } from '../settings/stored-key'
import { defaultServices } from './default-services'
import { normalizeService } from './normalize-service'

export const SERVICE_FILE_VERSION = '2.0.0'

export interface ServiceFile {
  version: string
  services: unknown[]
}

export const isServiceFile = (content: unknown): content is ServiceFile =>
  isRecord(content) && content.version === SERVICE_FILE_VERSION && Array.isArray(content.services)

/** Returns the stored services by id, with their keys as in the file. A file of another form has none. */
export const storedServices = (file: unknown): Map<string, StoredAgentService> =>
  byId(isServiceFile(file) ? file.services.filter(isRecord).map(normalizeService) : [])

/**
 * Returns the default services and the stored ones by id, in the order in which they are listed. Restored ones come last,
 * because plugins may use the first that they are given.
 */
export function allServices(file: unknown): Map<string, StoredAgentService> {
  const services = byId([...defaultServices.map(normalizeService), ...storedServices(file).values()])
  return byId(partition([...services.values()], ({ isRestored }) => !isRestored).flat())
}

export const withPlainKey = (service: StoredAgentService): StoredAgentService => ({
  ...service,
  apiKey: revealKey(service.apiKey),
})

const byId = (services: StoredAgentService[]) => new Map(services.map((service) => [service.id, service]))
