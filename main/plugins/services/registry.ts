// The AI services that the user can call. Nothing is held in memory: whoever asks sees the file as it is.
import { join } from 'node:path'
import { textOf } from '../../../base/values'
import type { AgentService, AgentServiceInput, StoredAgentService } from '../../../bridge/ai'
import {
  appLogger,
  ensureFolder,
  getAppPaths,
  isProtected,
  loadJson,
  protectKey,
  putAside,
  readEncryptedPluginConfig,
  revealKey,
  settled,
  updateJson,
} from '../../host'
import { defaultServices, isDefaultService } from './default-services'
import { getServiceAvailability } from './models'
import { normalizeService, slugifyServiceId } from './normalize-service'

const VERSION = '2.0.0'

interface ServiceFile {
  version: string
  services: unknown[]
}

const noFile: ServiceFile = { version: VERSION, services: [] }

/** By id, in the order in which they are listed. The keys are as they lie on disk. */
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

/** A service keeps its id and its provider. */
export async function updateService(
  serviceId: string,
  changes: AgentServiceInput,
): Promise<StoredAgentService> {
  const id = slugifyServiceId(serviceId)
  const services = await changeServices((services) => {
    const stored = services.get(id)
    if (!stored) throw new Error(`Service ${serviceId} not found`)
    const service = normalizeService({ ...stored, ...changes, id, provider: stored.provider })
    const apiKey = changes.apiKey === undefined ? stored.apiKey : protectKey(textOf(changes.apiKey))
    services.set(id, { ...service, apiKey })
  })
  return withPlainKey(services.get(id) as StoredAgentService)
}

/** False when there is no such service. */
export async function deleteService(serviceId: string): Promise<boolean> {
  const id = slugifyServiceId(serviceId)
  if (!id) return false
  if (isDefaultService(id)) throw new Error(`Cannot delete default service: ${id}`)
  const { services } = await readServices()
  if (!services.has(id)) return false
  await changeServices((current) => current.delete(id))
  return true
}

const withPlainKey = (service: StoredAgentService): StoredAgentService => ({
  ...service,
  apiKey: revealKey(service.apiKey),
})

async function readServices() {
  const path = filePath()
  await settled(path)
  try {
    return await completeServices(await loadServiceFile(path, noFile))
  } catch (error) {
    // It may be readable in a moment. Nothing is written meanwhile.
    appLogger.error('Failed to read agent services:', error)
    return { services: (await completeServices(noFile)).services, isNew: false }
  }
}

/** Fails when the file can't be read or written; then nothing has changed. */
async function changeServices(change: (services: Services) => void): Promise<Services> {
  let changed: Services = new Map()
  await ensureFolder(getAppPaths().aiPlugin.path)
  await updateJson(
    filePath(),
    noFile,
    async (file) => {
      changed = (await completeServices(file)).services
      change(changed)
      return { version: VERSION, services: [...changed.values()] }
    },
    2,
    loadServiceFile,
  )
  return changed
}

/** A file that holds no services counts as missing; its content is kept beside it, for the next write replaces it. */
async function loadServiceFile<T>(path: string, missing: T): Promise<T> {
  const content = await loadJson(path, missing).catch((error) => {
    if (error instanceof SyntaxError) return missing // and `loadJson` has put it aside
    throw error
  })
  if (content === missing || isServiceFile(content)) return content
  await putAside(path)
  return missing
}

const isServiceFile = (content: unknown): boolean =>
  typeof content === 'object' &&
  content !== null &&
  'version' in content &&
  content.version === VERSION &&
  'services' in content &&
  Array.isArray(content.services)

/** What every user has, then what the file says, then keys from before. `isNew`: the file lacks some of it. */
async function completeServices(file: ServiceFile): Promise<{ services: Services; isNew: boolean }> {
  const stored = file.services
    .filter((entry) => typeof entry === 'object' && entry !== null)
    .map(normalizeService)
  const all = [...defaultServices.map(normalizeService), ...stored]
  const services: Services = new Map(all.map((service) => [service.id, service]))
  let isNew = stored.length === 0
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

const providerAliases: Record<string, string | undefined> = {
  claude: 'anthropic',
  dashscope: 'qwen',
  zhipuai: 'zhipu',
  siliconflowai: 'siliconflow',
}

/** Before there were services, each provider was a plugin, whose options hold the key. */
async function readLegacyKeys(): Promise<Map<string, string>> {
  const config: unknown = await readEncryptedPluginConfig()
  const keys = new Map<string, string>()
  if (typeof config !== 'object' || config === null || Array.isArray(config)) return keys
  for (const [name, section] of Object.entries(config)) {
    const slug = slugifyServiceId(name)
    const id = providerAliases[slug] ?? slug
    const key = textOf(section?.apiKey)
    if (key && !keys.has(id)) keys.set(id, key)
  }
  return keys
}
