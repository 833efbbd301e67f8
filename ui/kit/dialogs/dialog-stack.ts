// Of several dialogs, Escape closes only the one on top.
import { useEffect, useState, useSyncExternalStore } from 'react'

let open: symbol[] = []
const listeners = new Set<() => void>()

function change(next: symbol[]) {
  open = next
  for (const listener of listeners) listener()
}

/** Puts a dialog on top of the others. Returns the function that removes it again. */
export function putOnTop(): () => void {
  const dialog = Symbol('dialog')
  change([...open, dialog])
  // A dialog is removed only after the key press that closed it, which the dialog below receives too.
  return () => setTimeout(() => change(open.filter((other) => other !== dialog)))
}

export function useIsOnTop(isOpen: boolean): boolean {
  const [place, setPlace] = useState(0)
  useEffect(() => {
    if (!isOpen) return
    const removeFromStack = putOnTop()
    setPlace(open.length)
    return removeFromStack
  }, [isOpen])
  return useSyncExternalStore(subscribe, () => open.length === place)
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
