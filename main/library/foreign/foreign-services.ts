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
  for (const service of foreignServices(backup)) {
    const { id } = service
    const before = own.get(id)
    if (before && hasSameAccess(service, before)) restored.set(id, { ...service, ...markOf(before) })
    else if (canAdd(service, before, isNewComputer))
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

function canAdd(service: StoredAgentService, before: StoredAgentService | undefined, isNewComputer: boolean) {
  if (!before) return true
  // Without a key, a strange address would wait for the one that the user enters later.
  if (isSetUp(before) || !isUsable(service)) return false
  return isNewComputer || isEqual(addressesOf(service), addressesOf(before))
}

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

const addressesOf = ({ sdkBaseURL, agentBaseURL, imageBaseURL }: StoredAgentService): string[] =>
  [sdkBaseURL, agentBaseURL, imageBaseURL].filter(Boolean)

const markOf = ({ isRestored }: StoredAgentService) => (isRestored ? { isRestored } : {})
