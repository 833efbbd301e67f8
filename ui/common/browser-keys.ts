import { getHotkeyHandler } from '@mantine/hooks'

const isMac = globalThis.SIVU?.isMac ?? false
const mod = isMac ? 'meta' : 'ctrl'

/** With these the browser would search, print or save the window itself, or open one of its own pages. */
const BROWSER_KEYS = [
  ...['F', 'G', 'P', 'S', 'O', 'U', 'D', 'J', isMac ? 'Y' : 'H'].map((key) => `${mod}+${key}`),
  ...['G', 'P', 'O', 'B', 'D', 'Delete'].map((key) => `${mod}+shift+${key}`),
  ...['F1', 'F3', 'shift+F3', 'F7', 'shift+Escape'],
]

const handleBrowserKey = getHotkeyHandler(
  BROWSER_KEYS.map((key) => [key, refuseAfterListeners, { preventDefault: false }]),
)

const ZOOM_SIGNS: Record<string, 'in' | 'out' | 'reset'> = {
  '=': 'in',
  '+': 'in',
  '-': 'out',
  _: 'out',
  0: 'reset',
}

/** Returns how the browser would zoom the whole window for this key, which may be on the keypad or pressed with Shift. */
export function zoomOf({ key, code, ctrlKey, metaKey, altKey }: KeyboardEvent) {
  if (altKey || !(ctrlKey || (isMac && metaKey))) return undefined
  return ZOOM_SIGNS[key] ?? (code === 'Digit0' ? 'reset' : undefined) // On French keyboards this key writes "à".
}

function refuseIfBrowserKey(event: KeyboardEvent) {
  handleBrowserKey(event)
  const zoom = zoomOf(event)
  // A window that was enlarged by an earlier version can still be reset.
  if (zoom === 'in' || zoom === 'out') refuseAfterListeners(event)
}

/** Keys do not cross the edge of a frame, so every frame needs its own call. Returns its disposer. */
export function refuseBrowserKeys(frame: Window): () => void {
  frame.addEventListener('keydown', refuseIfBrowserKey, { capture: true })
  return () => frame.removeEventListener('keydown', refuseIfBrowserKey, { capture: true })
}

/**
 * Our own shortcuts ignore a key whose default is prevented. So it is prevented only after them: at the end of the
 * event's path, or where a listener stops the event.
 */
function refuseAfterListeners(event: KeyboardEvent) {
  const dispatch = new AbortController()
  const path = event.composedPath()
  for (const target of path) {
    const refuseIfLast = () => {
      if (event.cancelBubble || target === path.at(-1)) event.preventDefault()
    }
    target.addEventListener('keydown', refuseIfLast, { signal: dispatch.signal })
  }
  setTimeout(() => dispatch.abort())
}
