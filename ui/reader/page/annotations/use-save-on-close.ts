import { useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { session } from '../../../library'

/**
 * Calls `save` before the component unmounts, the workspace is left or the window closes, early enough for the last
 * write.
 */
export function useSaveOnClose(save: () => void) {
  const saveLatest = useEffectEvent(save)
  // Layout effects are cleaned up before the effect that closes the document.
  useLayoutEffect(() => () => saveLatest(), [])
  useEffect(() => {
    const listener = () => saveLatest()
    // Capturing listeners run before the one that flushes the session.
    window.addEventListener('beforeunload', listener, { capture: true })
    const unregister = session.register({ leave: listener })
    return () => {
      window.removeEventListener('beforeunload', listener, { capture: true })
      unregister()
    }
  }, [])
}
