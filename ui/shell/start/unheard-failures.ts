import { useEffect } from 'react'
import { messageOf } from '../../../base/values'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/** What fails without anybody having taken care of it. Who pressed a button must not wait for nothing. */
export function useUnheardFailures() {
  useEffect(() => {
    const tell = ({ reason }: PromiseRejectionEvent) => {
      if (reason?.name === 'AbortError') return // the user himself has stopped it
      const description = messageOf(reason)
      toast({
        id: description,
        title: storeMessage('sivu2338', '出错了'),
        description,
        variant: 'destructive',
      })
    }
    window.addEventListener('unhandledrejection', tell)
    return () => window.removeEventListener('unhandledrejection', tell)
  }, [])
}
