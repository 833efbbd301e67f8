// Says after a restore that it has worked. The window reloads in between, so it has to remember that.
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

const STORAGE_KEY = 'restored'

export function reloadAfterRestore() {
  sessionStorage.setItem(STORAGE_KEY, 'true')
  location.reload()
}

export function reportRestore() {
  if (!sessionStorage.getItem(STORAGE_KEY)) return
  sessionStorage.removeItem(STORAGE_KEY)
  toast({ variant: 'success', title: storeMessage('sivu2770', '所有工作空间均已恢复') })
}
