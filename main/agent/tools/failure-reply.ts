import { messageOf } from '../../../base/values'

/** Turns an error into the tools' failure reply. `fallback` is the message for an error that has none. */
export async function withFailureReply(fallback: string, work: () => Promise<object>): Promise<object> {
  try {
    return await work()
  } catch (error) {
    return { success: false, error: { message: messageOf(error) || fallback } }
  }
}
