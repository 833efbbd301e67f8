// What the pointer does in a browser and nobody expects of an application.
import { useEffect } from 'react'

/** The browser's own menu would offer to save and print the window. Fields and selected text have a use for it. */
function refuseMenu(event: MouseEvent) {
  const target = event.target as Element
  const selection = getSelection()
  const isSelected = selection?.isCollapsed === false && selection.getRangeAt(0).intersectsNode(target)
  if (!isSelected && !target.closest('input, textarea, [contenteditable]')) event.preventDefault()
}

/** The window would stay enlarged for good, with nothing to show why. */
function refuseZoom(event: WheelEvent) {
  if (event.ctrlKey) event.preventDefault()
}

/** Only while the key is held: scrolling waits for listeners that may refuse it. */
function watchForZoom({ ctrlKey }: KeyboardEvent) {
  if (ctrlKey) window.addEventListener('wheel', refuseZoom, { passive: false })
  else window.removeEventListener('wheel', refuseZoom)
}

export function useNoBrowserGestures() {
  useEffect(() => {
    window.addEventListener('contextmenu', refuseMenu)
    window.addEventListener('keydown', watchForZoom)
    window.addEventListener('keyup', watchForZoom)
    return () => {
      window.removeEventListener('contextmenu', refuseMenu)
      window.removeEventListener('keydown', watchForZoom)
      window.removeEventListener('keyup', watchForZoom)
      window.removeEventListener('wheel', refuseZoom)
    }
  }, [])
}
