import { reasonOf } from '../../../base/errors/coded-error'
import type { ErrorCode } from '../../../base/errors/messages'
import { customEvents, eventBus } from '../events'

const MAY_BE_SETTINGS: ReadonlySet<ErrorCode> = new Set([
  'agentFormatMissing',
  'answerMissing',
  'keyRefused',
  'modelUnavailable',
  'noEmbeddingService',
  'noService',
  'serviceAddressInvalid',
  'serviceUnavailable',
  'serviceUnreachable',
])

/** Services answer with these when they don't know the address or the model, or the account may not use it. */
const SETTINGS_STATUSES = [403, 404, 405]

/** Returns a function that opens the settings of the failed service, or undefined if they can't be the cause. */
export function findServiceSettings(failure: unknown): (() => void) | undefined {
  const reason = reasonOf(failure)
  if (!reason) return undefined
  const mayHelp =
    reason.code === 'serviceRefused'
      ? SETTINGS_STATUSES.includes(reason.values.status)
      : MAY_BE_SETTINGS.has(reason.code)
  if (!mayHelp) return typeof reason.detail === 'object' ? findServiceSettings(reason.detail) : undefined
  const { serviceId } = reason.values as { serviceId?: string }
  return () => eventBus.emit(customEvents.showSetting, { tab: 'agentService', agentServiceId: serviceId })
}
