// Of several dialogs, Escape closes only the one on top.
import { useEffect, useState, useSyncExternalStore } from 'react'

let open: symbol[] = []
const listeners = new Set<() => void>()

function change(next: symbol[]) {
  open = next
  for (const listener of listeners) listener()
}

/** Returns the function that takes the dialog off again. */
export function putOnTop(): () => void {
  const dialog = Symbol('dialog')
  change([...open, dialog])
  // Not before the key press that closed it is over: the dialog below hears of that press too.
  return () => setTimeout(() => change(open.filter((other) => other !== dialog)))
}

export function useIsOnTop(isOpen: boolean): boolean {
  const [place, setPlace] = useState(0)
  useEffect(() => {
    if (!isOpen) return
    const takeOff = putOnTop()
    setPlace(open.length)
    return takeOff
  }, [isOpen])
  return useSyncExternalStore(subscribe, () => open.length === place)
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
