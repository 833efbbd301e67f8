import { useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { session } from '../../../library'

const drafts = new Set<{ fileId: string; save(): void }>()

/** Saves what is being typed in the comments of a document, because its annotations are about to be used elsewhere. */
export function saveDrafts(fileId: string) {
  for (const draft of [...drafts]) if (draft.fileId === fileId) draft.save()
}

/**
 * Calls `save` before the component unmounts, the workspace is left or the window closes, early enough for the last
 * write. `saveDrafts` calls it too.
 */
export function useSaveOnClose(fileId: string, save: () => void) {
  const saveLatest = useEffectEvent(save)
  // Layout effects are cleaned up before the effect that closes the document.
  useLayoutEffect(() => () => saveLatest(), [])
  useEffect(() => {
    const listener = () => saveLatest()
    // Capturing listeners run before the one that flushes the session.
    window.addEventListener('beforeunload', listener, { capture: true })
    const unregister = session.register({ leave: listener })
    const draft = { fileId, save: listener }
    drafts.add(draft)
    return () => {
      drafts.delete(draft)
      window.removeEventListener('beforeunload', listener, { capture: true })
      unregister()
    }
  }, [fileId])
}
