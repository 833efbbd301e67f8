import { messageOf } from '../../base/values'
import type { IpcResult } from '../../bridge/records'

/** The answer of every request to agents: a failure is one, too. */
export async function reply<T>(fallback: string, work: () => Promise<T>): Promise<IpcResult<T>> {
  try {
    return { success: true, data: await work() }
  } catch (error) {
    const message = messageOf(error)
    return { success: false, error: { message: message || fallback } }
  }
}
