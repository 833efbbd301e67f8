import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from './toast'

/** Copies a text and notifies the user of the outcome. Returns whether it has been copied, and never rejects. */
export async function copyText(text: string, notice = storeMessage('sivu3', '复制成功')): Promise<boolean> {
  try {
    await host.copyToClipboard(text)
  } catch (error) {
    console.error('A text was not copied:', error)
    toast.error(storeMessage('sivu84', '复制失败'), error)
    return false
  }
  toast({ description: notice, variant: 'success' })
  return true
}
