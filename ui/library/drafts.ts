// Keeps text that the user is writing in the window's storage, so that it is there again at the next start.
import { autorun } from 'mobx'
import { session } from './session'

const STORE_DELAY_MS = 300 // Pauses in typing are shorter.
/** The storage has room for several times as much, which other parts need too. */
const MAX_STORED_CHARS = 1_000_000

/** Returns "" if there is no draft. */
export const readDraft = (key: string): string => localStorage.getItem(key) ?? ''

/**
 * Stores the draft whenever the observable state changes from which `draftOf` makes it. "" removes the stored one. Before
 * the window closes with a draft that can't be stored, it asks. Returns a function that ends this.
 */
export function keepDraft(key: string, draftOf: () => string): () => void {
  let isStored = true
  const store = () => {
    isStored = storeDraft(key, draftOf())
  }
  const stop = autorun(store, { delay: STORE_DELAY_MS })
  const unregister = session.register({ flush: store, isInDanger: () => !isStored })
  return () => {
    stop()
    unregister()
    store()
  }
}

/** Returns false if there is no room for the draft. An older one is removed then, too. */
function storeDraft(key: string, draft: string): boolean {
  localStorage.removeItem(key)
  if (!draft) return true
  if (draft.length > MAX_STORED_CHARS) return false
  try {
    localStorage.setItem(key, draft)
    return true
  } catch (error) {
    console.warn('A draft was not stored:', error) // The storage is full.
    return false
  }
}
