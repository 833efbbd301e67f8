import { messageOf } from '../../../base/values'
import { PathEscapeError } from './paths'

/** Lets the model tell the user how to go on. */
const PATH_ADVICE =
  'Outside the workspace, only a file or folder whose full path the user has written in this chat can be used.'

/** Turns an error into the tools' failure reply. `fallback` is the message for an error that has none. */
export async function withFailureReply(fallback: string, work: () => Promise<object>): Promise<object> {
  try {
    return await work()
  } catch (error) {
    const message = messageOf(error) || fallback
    const isEscape = error instanceof PathEscapeError
    return { success: false, error: { message: isEscape ? `${message}. ${PATH_ADVICE}` : message } }
  }
}
