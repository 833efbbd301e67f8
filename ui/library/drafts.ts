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
 * the window closes with a draft that is too long to store, it asks. Returns a function that ends this.
 */
export function keepDraft(key: string, draftOf: () => string): () => void {
  let isTooLong = false
  const store = () => {
    const draft = draftOf()
    isTooLong = draft.length > MAX_STORED_CHARS
    if (draft && !isTooLong) localStorage.setItem(key, draft)
    else localStorage.removeItem(key)
  }
  const stop = autorun(store, { delay: STORE_DELAY_MS })
  const unregister = session.register({ flush: store, isInDanger: () => isTooLong })
  return () => {
    stop()
    unregister()
    store()
  }
}
