// Decides which AI services a backup may change on this computer. It may come from a stranger, who would like to read the
// questions that the user asks.
import { isEqual } from 'es-toolkit'
import type { StoredAgentService } from '../../../bridge/ai'
import {
  allServices,
  isDefaultService,
  isServiceUsable,
  normalizeService,
  SERVICE_FILE_VERSION,
  type ServiceFile,
  storedServices,
  withPlainKey,
} from '../../host'

/** Returns whether the user has set up a service here. `file` is the stored list of services. */
export const hasServices = (file: unknown): boolean => [...storedServices(file).values()].some(isSetUp)

/**
 * Returns the AI services after a restore. Those that are set up here keep their address and key. The backup adds
 * others, but no question goes to them by itself.
 */
export function restoredServices(backup: unknown, present: unknown): ServiceFile {
  const own = allServices(present)
  const isNewComputer = !hasServices(present)
  const restored = storedServices(present)
  for (const given of foreignServices(backup)) {
    const service = isNewComputer ? given : withOwnId(given, own.get(given.id))
    const { id } = service
    const before = own.get(id)
    if (before && hasSameAccess(service, before)) restored.set(id, { ...service, ...markOf(before) })
    else if (canAdd(service, before))
      restored.set(id, isNewComputer ? service : { ...service, isRestored: true })
  }
  return { version: SERVICE_FILE_VERSION, services: [...restored.values()] }
}

/** Returns the addresses to which questions could go after a restore, but not before. */
export function findNewAddresses(backup: unknown, present: unknown): string[] {
  const own = allServices(present)
  return [...storedServices(restoredServices(backup, present)).values()]
    .filter((service) => !hasSameAccess(service, own.get(service.id)))
    .flatMap(addressesOf)
}

const foreignServices = (backup: unknown) =>
  [...storedServices(backup).values()].map((service) =>
    normalizeService({ ...service, custom: !isDefaultService(service.id), isRestored: false }),
  )

/**
 * A default service that the user reached at another address, such as a gateway, is added under a name with that address.
 * Under its own name, the user would take the stranger's server for the provider's.
 */
function withOwnId(service: StoredAgentService, before: StoredAgentService | undefined): StoredAgentService {
  const isElsewhere = before && !isEqual(addressesOf(service), addressesOf(before))
  if (!isElsewhere || !isDefaultService(service.id) || !canAdd(service, before)) return service
  const host = hostOf(service.sdkBaseURL || service.agentBaseURL)
  const [id, name] = [`${service.id}-${host}`, `${before.name} (${host})`]
  return normalizeService({ ...service, id, name, custom: true })
}

// Without a key, a strange address would wait for the one that the user enters later.
const canAdd = (service: StoredAgentService, before: StoredAgentService | undefined): boolean =>
  !before || (!isSetUp(before) && isUsable(service))

/** A default service is set up once the user has changed it, or once it answers without a key, as Ollama does. */
function isSetUp(service: StoredAgentService): boolean {
  if (!isDefaultService(service.id)) return true
  const untouched = allServices(undefined).get(service.id)
  return !hasSameAccess(service, untouched) || (isUsable(service) && service.models.length > 0)
}

const isUsable = (service: StoredAgentService) => isServiceUsable(withPlainKey(service))

const hasSameAccess = (one: StoredAgentService, other: StoredAgentService | undefined): boolean =>
  other !== undefined && isEqual(accessOf(one), accessOf(other))

const accessOf = (service: StoredAgentService) => [
  ...addressesOf(service),
  withPlainKey(service).apiKey,
  service.needApiKey,
]

/** Returns the address itself when it has no host, like "localhost:11434". */
export const hostOf = (address: string): string => (URL.canParse(address) && new URL(address).host) || address

const addressesOf = ({ sdkBaseURL, agentBaseURL, imageBaseURL }: StoredAgentService): string[] =>
  [sdkBaseURL, agentBaseURL, imageBaseURL].filter(Boolean)

const markOf = ({ isRestored }: StoredAgentService) => (isRestored ? { isRestored } : {})
