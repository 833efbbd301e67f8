import { messageOf } from '../../../base/values'

/** Turns whatever the work throws into the tools' failure reply. `fallback` stands in for an error without a message. */
export async function withFailureReply(fallback: string, work: () => Promise<object>): Promise<object> {
  try {
    return await work()
  } catch (error) {
    return { success: false, error: { message: messageOf(error) || fallback } }
  }
}
