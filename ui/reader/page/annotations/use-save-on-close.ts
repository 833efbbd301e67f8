import { useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { session } from '../../../library'

/** Calls `save` when the component goes, its workspace is left or the window closes: each time before the last write. */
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
