import { DAMAGED_ARCHIVE } from '../../base/damaged-archive'
import { messageOf } from '../../base/values'
import { translateHostMessage } from '../common/host-messages'
import { storeMessage } from '../common/texts'

/** Why an import or export failed, in the user's language where the reason is a known one. */
export function failureText(error: unknown): string {
  const message = messageOf(error)
  return message === DAMAGED_ARCHIVE
    ? storeMessage('sivu2591', '压缩包已损坏或受密码保护。')
    : translateHostMessage(message)
}
