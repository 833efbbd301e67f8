import { getHotkeyHandler } from '@mantine/hooks'
import { useEffect } from 'react'

/** With these the browser would search or print the window itself, or put a cursor into its labels. */
const KEYS = ['mod+F', 'mod+G', 'mod+shift+G', 'F3', 'shift+F3', 'mod+P', 'F7']

const refuse = getHotkeyHandler(KEYS.map((key) => [key, () => {}]))

export function useNoBrowserKeys() {
  useEffect(() => {
    // Added anew with each key, and so called after all others: pages answer only keys that nobody has taken.
    const refuseLast = () => {
      window.removeEventListener('keydown', refuse)
      window.addEventListener('keydown', refuse)
    }
    window.addEventListener('keydown', refuseLast, { capture: true })
    return () => {
      window.removeEventListener('keydown', refuseLast, { capture: true })
      window.removeEventListener('keydown', refuse)
    }
  }, [])
}
