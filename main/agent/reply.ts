import { toSentError } from '../../base/errors/coded-error'
import { isRecord } from '../../base/values'
import { UNUSABLE_ANSWER } from '../../bridge/ai'
import type { IpcResult } from '../../bridge/records'

/** Requests to the agent never reject: a failure is returned as a result with `success: false`. */
export async function reply<T>(fallback: string, work: () => Promise<T>): Promise<IpcResult<T>> {
  try {
    return { success: true, data: await work() }
  } catch (error) {
    const sent = toSentError(error)
    const isUnusable = isRecord(error) && error.code === UNUSABLE_ANSWER
    return {
      success: false,
      error: { ...sent, message: sent.message || fallback, ...(isUnusable && { code: UNUSABLE_ANSWER }) },
    }
  }
}
