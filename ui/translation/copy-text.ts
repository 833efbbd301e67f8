/*
 * Copies text through the host and toasts either outcome, so a failed copy doesn't reject.
 */
import { host } from '../common/host'
import { storeMessage } from '../common/texts'
import { toast } from '../kit'

export const copyText = (text: string) =>
  host.copyToClipboard(text).then(
    () => toast.success(storeMessage('sivu3', '复制成功')),
    (error) => toast.error(error),
  )
