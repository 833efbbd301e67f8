// Stores the user's AI services. Nothing is cached, so every call returns the current content of the file.
import { join } from 'node:path'
import { textOf } from '../../../base/values'
import type { AgentService, AgentServiceInput, StoredAgentService } from '../../../bridge/ai'
import {
  allServices,
  appLogger,
  ensureFolder,
  getAppPaths,
  getServiceAvailability,
  isDefaultService,
  isProtected,
  isServiceFile,
  loadJson,
  normalizeService,
  protectKey,
  putAside,
  readEncryptedPluginConfig,
  SERVICE_FILE_VERSION,
  type ServiceFile,
  serviceIdOfPlugin,
  settled,
  slugifyServiceId,
  storedServices,
  updateJson,
  withPlainKey,
} from '../../host'

const noFile: ServiceFile = { version: SERVICE_FILE_VERSION, services: [] }

/** The services by id, in the order in which they are listed. Their keys are encrypted, as in the file. */
type Services = Map<string, StoredAgentService>

const filePath = () => join(getAppPaths().aiPlugin.path, 'agent-services.json')

export async function listServices(): Promise<AgentService[]> {
  const { services, isNew } = await readServices()
  if (isNew) {
    await changeServices(() => {}).catch((error) => appLogger.error('Failed to save agent services:', error))
  }
  return [...services.values()].map((service) => {
    const whole = withPlainKey(service)
    return { ...whole, ...getServiceAvailability(whole) }
  })
}

export async function createService(given: AgentServiceInput): Promise<StoredAgentService> {
  const service = normalizeService({ ...given, custom: true })
  await changeServices((services) => {
    if (services.has(service.id)) throw new Error(`Service ${service.id} already exists`)
    services.set(service.id, { ...service, apiKey: protectKey(service.apiKey) })
  })
  return service
}

/** Changes a service. Its id and its provider always stay the same. */
export async function updateService(
  serviceId: string,
  changes: AgentServiceInput,
): Promise<StoredAgentService> {
  const id = slugifyServiceId(serviceId)
  const services = await changeServices((services) => {
    const stored = services.get(id)
    if (!stored) throw new Error(`Service ${serviceId} not found`)
    const service = normalizeService({
      ...stored,
      ...changes,
      id,
      provider: stored.provider,
      isRestored: false,
    })
    const apiKey = changes.apiKey === undefined ? stored.apiKey : protectKey(textOf(changes.apiKey))
    services.set(id, { ...service, apiKey })
  })
  return withPlainKey(services.get(id) as StoredAgentService)
}

/** Returns false when there is no such service. */
export async function deleteService(serviceId: string): Promise<boolean> {
  const id = slugifyServiceId(serviceId)
  if (!id) return false
  if (isDefaultService(id)) throw new Error(`Cannot delete default service: ${id}`)
  const { services } = await readServices()
  if (!services.has(id)) return false
  await changeServices((current) => current.delete(id))
  return true
}

async function readServices() {
  const path = filePath()
  await settled(path)
  try {
    return await completeServices(await loadServiceFile(path, noFile))
  } catch (error) {
    // The file may only be unreadable for a moment. With `isNew: false` it isn't replaced by the defaults.
    appLogger.error('Failed to read agent services:', error)
    return { services: (await completeServices(noFile)).services, isNew: false }
  }
}

/** Throws when the file can't be read or written. Nothing has changed then. */
async function changeServices(change: (services: Services) => void): Promise<Services> {
  let changed: Services = new Map()
  await ensureFolder(getAppPaths().aiPlugin.path)
  await updateJson(
    filePath(),
    noFile,
    async (file) => {
      changed = (await completeServices(file)).services
      change(changed)
      return { version: SERVICE_FILE_VERSION, services: [...changed.values()] }
    },
    2,
    loadServiceFile,
  )
  return changed
}

/** A file without services counts as missing. It is renamed first, because the next write would replace it. */
async function loadServiceFile<T>(path: string, missing: T): Promise<T> {
  const content = await loadJson(path, missing).catch((error) => {
    if (error instanceof SyntaxError) return missing // `loadJson` has renamed the damaged file.
    throw error
  })
  if (content === missing || isServiceFile(content)) return content
  await putAside(path)
  return missing
}

/**
 * Combines the default services, the stored ones, and keys from earlier versions. `isNew` is true when the file has to
 * be written.
 */
async function completeServices(file: ServiceFile): Promise<{ services: Services; isNew: boolean }> {
  const services: Services = allServices(file)
  let isNew = storedServices(file).size === 0
  const legacyKeys = await readLegacyKeys()
  for (const service of services.values()) {
    if (isProtected(service.apiKey)) continue
    const key = service.apiKey || legacyKeys.get(service.id)
    if (!key) continue
    service.apiKey = protectKey(key)
    isNew = true
  }
  return { services, isNew }
}

/** Reads the keys from earlier versions, in which each provider was a plugin with a key among its options. */
async function readLegacyKeys(): Promise<Map<string, string>> {
  const config: unknown = await readEncryptedPluginConfig()
  const keys = new Map<string, string>()
  if (typeof config !== 'object' || config === null || Array.isArray(config)) return keys
  for (const [name, section] of Object.entries(config)) {
    const id = serviceIdOfPlugin(name)
    const key = textOf(section?.apiKey)
    if (key && !keys.has(id)) keys.set(id, key)
  }
  return keys
}
