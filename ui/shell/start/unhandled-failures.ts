import { useEffect } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/** Shows a notice for rejections that no code has handled, so that a failed action never ends without an answer. */
export function useUnhandledFailures() {
  useEffect(() => {
    const report = ({ reason }: PromiseRejectionEvent) => {
      if (reason?.name === 'AbortError') return // The user has cancelled the action.
      const description = describeError(reason)
      toast({
        id: description,
        title: storeMessage('sivu2338', '出错了'),
        description,
        variant: 'destructive',
      })
    }
    window.addEventListener('unhandledrejection', report)
    return () => window.removeEventListener('unhandledrejection', report)
  }, [])
}
